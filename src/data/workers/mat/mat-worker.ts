/*
 * Starts the worker's life with a single converter for MAT-files.
 */
import { runWorker } from '@/data/workers/worker-life'
import { MatConverter } from './mat-converter'

runWorker(new MatConverter())

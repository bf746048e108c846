/*
 * Starts a worker's conversion of a recording into one CSV table.
 */
import { runWorker } from '@/data/workers/worker-life'
import { CsvConverter } from './csv-converter'

runWorker(new CsvConverter())

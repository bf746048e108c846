/*
 * Starts a worker's conversion of a recording into zipped CSV tables.
 */
import { runWorker } from '@/data/workers/worker-life'
import { CsvZipConverter } from './csv-zip-converter'

runWorker(new CsvZipConverter())

import { runWorker } from '@/data/workers/worker-life'
import { CsvZipConverter } from './csv-zip-converter'
import { createDeflatePool } from './deflate-pool'

runWorker(new CsvZipConverter(undefined, createDeflatePool()))

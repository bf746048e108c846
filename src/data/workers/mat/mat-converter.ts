import { ConversionState } from '@/data/workers/conversion-config'
import { Converter } from '@/data/workers/converter'
import type { OutputWriter } from '@/data/workers/output-channel'
import { createMatStructBuilder } from './mat-struct-builder'
import { createMatWriter } from './mat-writer'

/** A MAT-file stores each variable in one piece: all values wait in memory for the end of the input. */
export class MatConverter extends Converter {
  protected override async convert(output: OutputWriter): Promise<void> {
    const builder = createMatStructBuilder(this.job)
    for await (const progress of this.readRecords(({ dataset, idx }) => builder.addDataset(dataset, idx))) {
      this.setProgress(progress)
    }
    this.setProgress(1)
    this.sendMessage({ type: 'state', data: ConversionState.saving })
    const structs = [...builder.getDataStructs(), ...builder.getUnitsStructs(), ...builder.getConfigStructs()]
    await createMatWriter().writeMatFile(output, structs)
  }
}

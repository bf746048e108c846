import type { BoardReply, BoardRequest } from './network-board'

export interface BoardUpgradeOptions {
  /** Another answer to a block, by its number from 0 on; "silent" for none. */
  conduct(block: number): BoardReply | 'silent' | undefined
  /** The board is reset; the image is there when it was installed to its end. */
  reset(image: Buffer | undefined): void
}

const steps = { start: 1, end: 2, block: 3, status: 4 }

/** What it tells when asked again and again: percent of the board and of the signal processor, and the latter's text. */
const installation: [number, number, string][] = [
  [10, 0, ''],
  [55, 0, ''],
  [100, 0, ''],
  [0, 30, 'Writing'],
  [0, 100, 'Validating'],
  [0, 100, 'TAVREL AS'],
]

export const refuse = (text: string): BoardReply => ({ status: 0x1515, payload: Buffer.from(text) })

/** The answers of a network board that takes an image block by block, installs it and is reset. */
export function answerUpgrade({ conduct, reset }: BoardUpgradeOptions) {
  let blocks: Buffer[] = []
  let image: Buffer | undefined
  let polls = 0

  function takeBlock(number: number, bytes: Buffer): BoardReply | undefined {
    const ordered = conduct(number)
    if (ordered) return ordered === 'silent' ? undefined : ordered
    if (number !== blocks.length) return refuse(`Block ${number} is out of order`)
    blocks.push(bytes)
    return {}
  }

  function tellStatus(): BoardReply {
    if (!image) return refuse('No image')
    const [board, processor, text] = installation[Math.min(polls++, installation.length - 1)]
    const payload = Buffer.alloc(136)
    payload.writeUInt16LE(processor, 0)
    payload.write(text, 4)
    payload.writeUInt16LE(board, 68)
    return { payload }
  }

  return ({ code, payload }: BoardRequest): BoardReply | undefined => {
    if (code === 'PR') return void reset(polls >= installation.length ? image : undefined)
    if (code !== 'UG') return {}
    const step = payload.readUInt16LE(0)
    if (step === steps.status) return tellStatus()
    if (step === steps.start) [blocks, image, polls] = [[], undefined, 0]
    if (step !== steps.end) return takeBlock(payload.readUInt16LE(2), payload.subarray(4))
    image = Buffer.concat(blocks)
    return {}
  }
}

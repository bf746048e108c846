import { sumWords } from '../instrument/recorder'

/**
 * The network board of an instrument: takes framed requests and answers each with what `answer` gives.
 *
 *     const board = createNetworkBoard({
 *       send: bytes => socket.write(bytes),
 *       answer: ({ code }) => (code === 'GP' ? { payload: ptpStatus } : { status: 0x1515, payload: text }),
 *     })
 *     socket.on('data', board.receive)
 */
export interface BoardRequest {
  code: string
  payload: Buffer
}

/** The status is 0x0606 (success) if not given; a reply with `cuts` goes out in pieces that end at these bytes. */
export interface BoardReply {
  status?: number
  payload?: Uint8Array
  cuts?: number[]
}

const headerLength = 10
const betweenPiecesMs = 5

export function createNetworkBoard(options: {
  send(bytes: Uint8Array): void
  /** Nothing for no reply. */
  answer(request: BoardRequest): BoardReply | undefined
}) {
  const requests: BoardRequest[] = []
  let waiting = Buffer.alloc(0)

  return {
    /** Every intact request in the order received. */
    requests,
    receive(bytes: Uint8Array) {
      waiting = Buffer.concat([waiting, bytes])
      while (waiting.length >= headerLength && waiting.length >= headerLength + waiting.readUInt16LE(4)) {
        const end = headerLength + waiting.readUInt16LE(4)
        const [header, payload] = [waiting.subarray(0, headerLength), waiting.subarray(headerLength, end)]
        waiting = waiting.subarray(end)
        const isIntact =
          header[0] === 0xa5 &&
          header[1] === headerLength &&
          header.readUInt16LE(6) === sumWords(payload) &&
          header.readUInt16LE(8) === sumWords(header.subarray(0, 8))
        if (!isIntact) {
          sendReply({ status: 0x1515, payload: Buffer.from('Damaged request') })
          continue
        }
        const request = { code: String.fromCharCode(header[3], header[2]), payload: Buffer.from(payload) }
        requests.push(request)
        const reply = options.answer(request)
        if (reply) sendReply(reply)
      }
    },
  }

  function sendReply({ status = 0x0606, payload = new Uint8Array(0), cuts = [] }: BoardReply) {
    const frame = Buffer.concat([Buffer.alloc(headerLength), payload])
    frame.set([0xa5, headerLength])
    frame.writeUInt16LE(status, 2)
    frame.writeUInt16LE(payload.length, 4)
    frame.writeUInt16LE(sumWords(frame.subarray(headerLength)), 6)
    frame.writeUInt16LE(sumWords(frame.subarray(0, 8)), 8)
    const ends = [...cuts, frame.length]
    ends.forEach((end, i) => {
      const piece = new Uint8Array(frame.subarray(ends[i - 1] ?? 0, end))
      if (i === 0) options.send(piece)
      else setTimeout(() => options.send(piece), i * betweenPiecesMs)
    })
  }
}

/*
 * Gives the page file access through the host by two routes. Writing goes over the channel: an
 * open call yields a numeric handle, which the later writes, abort and close pass back. Reading is
 * a blocking HTTP request to the host, authorised by the boot token, because its caller expects
 * the bytes as a return value and not a promise.
 */
import { getBoot } from '@/host/bridge/boot'
import { createRemote, writeInPieces, type Remote } from '@/host/bridge/channel'
import type { BridgeApi, DeflatedPiece } from '@/host/protocol'

let writer: Remote | undefined
/**
 * Created at the first use and then shared, so a handle is always used on the same remote that
 * opened it.
 */
const getWriter = () => (writer ??= createRemote('files'))

export const fileWriterBridge: BridgeApi['fileWriterBridge'] = {
  open: path => getWriter().call('open', path) as Promise<number>,
  openInDirectory: (directory, name) => getWriter().call('openInDirectory', directory, name) as Promise<number>,
  openReplacement: path => getWriter().call('openReplacement', path) as Promise<number>,
  openReplacementInDirectory: (directory, name) =>
    getWriter().call('openReplacementInDirectory', directory, name) as Promise<number>,
  exists: path => getWriter().call('exists', path) as Promise<boolean>,
  // With pieces of at most 1 MiB, 2.5 MiB go out as three calls of 1, 1 and 0.5 MiB. The promise
  // rejects if one of them fails, though the others have been sent by then.
  write: (handle, bytes) => writeInPieces(bytes, piece => getWriter().call('write', handle, piece)),
  writeDeflated: (handle, bytes) => getWriter().call('writeDeflated', handle, bytes) as Promise<DeflatedPiece>,
  abort: handle => getWriter().call('abort', handle) as Promise<void>,
  close: handle => getWriter().call('close', handle) as Promise<void>,
  namePart: (handle, before, after) => getWriter().call('namePart', handle, before, after) as Promise<void>,
}

export const fileSystemBridge: BridgeApi['fileSystemBridge'] = {
  readFileSync(path) {
    const request = new XMLHttpRequest()
    request.open('GET', `/file?path=${encodeURIComponent(path)}`, false)
    request.setRequestHeader('x-bridge-token', getBoot().token)
    // A synchronous request gives only text; this character set keeps each byte in the low half of its character.
    request.overrideMimeType('text/plain; charset=x-user-defined')
    request.send()
    if (request.status !== 200) throw readFailure(request.responseText)
    return toBytes(request.responseText)
  },
}

/**
 * The character set turns byte 0xE9 into the character 0xF7E9; the mask brings back 0xE9. Bytes
 * below 0x80 arrive unchanged.
 */
const toBytes = (text: string) => Uint8Array.from(text, character => character.charCodeAt(0) & 0xff)

function readFailure(text: string): Error {
  try {
    // The error text came through the same character set, so it is turned back into bytes and read
    // as UTF-8 before it is parsed. The code is copied to the error for callers that tell failures
    // apart by it.
    const { message, code } = JSON.parse(new TextDecoder().decode(toBytes(text)))
    return Object.assign(new Error(message), { code })
  } catch {
    return new Error(`The host refused the file: ${text}`)
  }
}

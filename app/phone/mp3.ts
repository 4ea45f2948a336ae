/// <reference path="../../node_modules/@breezystack/lamejs/type.d.ts" />
import { pathOf } from './files'

const rate = 22_050
const kilobits = 48
/** So many samples are turned between two looks at what the user does. */
const piece = 1152 * 40

/**
 * Browsers record in forms that others can't play; all of them play MP3. What can't be turned into it stays as it is:
 * better heard on one phone than on none.
 */
export async function toMp3(sound: Blob) {
  try {
    const [{ Mp3Encoder }, { samples }] = await Promise.all([import('@breezystack/lamejs'), read(sound)])
    const encoder = new Mp3Encoder(1, rate, kilobits)
    const pieces: BlobPart[] = []
    for (let start = 0; start < samples.length; start += piece) {
      const part = samples.subarray(start, start + piece)
      pieces.push(new Uint8Array(encoder.encodeBuffer(Int16Array.from(part, loudness))))
      await new Promise(done => setTimeout(done))
    }
    pieces.push(new Uint8Array(encoder.flush()))
    return pathOf(new Blob(pieces, { type: 'audio/mpeg' }))
  } catch (error) {
    console.error('[recorder]', error)
    return pathOf(sound)
  }
}

const loudness = (sample: number) => Math.max(-1, Math.min(1, sample)) * 0x7fff

async function read(sound: Blob) {
  const context = new OfflineAudioContext(1, 1, rate) // reads any sound at its own rate
  const decoded = await context.decodeAudioData(await sound.arrayBuffer())
  return { samples: decoded.getChannelData(0) }
}

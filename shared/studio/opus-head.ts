import { asciiBytes, asciiOf, be32, bytesOf, concatBytes, le16 } from '../basics/bytes'

interface OpusTrack {
  description?: Uint8Array
  channels?: number
  sampleRate?: number
}

/** Samples at the start that a player leaves out: what the usual encoder needs to get going. */
const preSkip = 312

/** The identification header of an Opus track: the encoder's own, or the usual one when it gave none. */
export function opusHeadOf({ description, channels = 2, sampleRate = 48_000 }: OpusTrack): Uint8Array {
  if (description && description.length >= 19 && asciiOf(description.subarray(0, 8)) === 'OpusHead') return description
  const [version, gain, mappingFamily] = [1, le16(0), bytesOf(0)]
  const rate = be32(sampleRate).reverse()
  return concatBytes([asciiBytes('OpusHead'), bytesOf(version, channels), le16(preSkip), rate, gain, mappingFamily])
}

/**
 * Writes and reads 16-bit PCM WAV files. Both writers get a buffer from `emptyWav` with the header
 * filled in and put the sound behind it. The reader skips this fixed length without looking at the
 * header, so it suits only files laid out the same way.
 */
const headerLength = 44

/** A WAV file of 16-bit samples in one channel. */
export function encodeWav(samples: Float32Array, rate = 16_000): Uint8Array<ArrayBuffer> {
  const file = emptyWav(samples.length * 2, rate, 1)
  for (let i = 0; i < samples.length; i++) {
    const value = Math.max(-1, Math.min(1, samples[i] ?? 0))
    // The negative side reaches one step further in 16 bits: -1 becomes -32768, but 1 becomes
    // 32767, as 32768 would wrap around to a negative sample.
    file.setInt16(headerLength + i * 2, value * (value < 0 ? 32_768 : 32_767), true)
  }
  return new Uint8Array(file.buffer)
}

/** The samples of a file that `encodeWav` has written. */
export function samplesIn(wav: Uint8Array): Float32Array {
  // The array may be a view into a larger buffer, so its own offset counts.
  const file = new DataView(wav.buffer, wav.byteOffset + headerLength, wav.byteLength - headerLength)
  return Float32Array.from({ length: file.byteLength >> 1 }, (_, i) => file.getInt16(i * 2, true) / 32_768)
}

/** Raw sound of 16-bit samples, made playable. */
export function wavOf(samples: Uint8Array, rate = 24_000, channels = 1): Uint8Array<ArrayBuffer> {
  // The length is in bytes here, and the samples are copied as they are, so they must already be
  // little-endian.
  const file = new Uint8Array(emptyWav(samples.length, rate, channels).buffer)
  file.set(samples, headerLength)
  return file
}

function emptyWav(soundLength: number, rate: number, channels: number): DataView<ArrayBuffer> {
  const file = new DataView(new ArrayBuffer(headerLength + soundLength))
  const word = (at: number, text: string) => {
    for (let i = 0; i < text.length; i++) file.setUint8(at + i, text.charCodeAt(i))
  }
  const long = (at: number, value: number) => file.setUint32(at, value, true)
  const short = (at: number, value: number) => file.setUint16(at, value, true)
  word(0, 'RIFF')
  // The size leaves out the first 8 bytes: 44 - 8 = 36.
  long(4, 36 + soundLength)
  word(8, 'WAVEfmt ')
  long(16, 16) // length of the format that follows
  short(20, 1) // uncompressed
  short(22, channels)
  long(24, rate)
  long(28, rate * channels * 2)
  short(32, channels * 2)
  short(34, 16)
  word(36, 'data')
  long(40, soundLength)
  return file
}

import type { Options } from 'msgpackr'
import type { Place } from './beside'

/** What travels between a page and the program, in both directions. `beside` lists bytes that come another way. */
export type Message = { beside?: Place[] } & (
  | { type: 'request'; id: number; channel: string; args: unknown[] }
  | { type: 'answer'; id: number; value: unknown }
  | { type: 'failure'; id: number; text: string }
  | { type: 'event'; channel: string; args: unknown[] }
)

/** A longer message would make the other end hang up. */
export const longestMessage = 256 * 1024 * 1024

interface Packer {
  pack(value: unknown): Uint8Array
  unpack(bytes: Uint8Array): unknown
}

export interface Codec {
  encode(message: Message): Uint8Array<ArrayBuffer>
  decode(bytes: Uint8Array): Message
}

/**
 * Values arrive as structured copies: bytes, dates, maps, sets and `undefined` included. The packer comes from outside,
 * because pages need the one that does without `eval`.
 */
export function createCodec(PackerClass: new (options: Options) => Packer): Codec {
  const packer = new PackerClass({
    structuredClone: true,
    moreTypes: true,
    writeFunction: () => {
      throw new TypeError('Functions cannot be sent')
    },
  })
  return {
    encode: message => {
      const bytes = packer.pack(message) as Uint8Array<ArrayBuffer>
      if (bytes.length > longestMessage) throw new RangeError('The message is too long')
      return bytes
    },
    decode: bytes => packer.unpack(bytes) as Message,
  }
}

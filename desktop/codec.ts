import type { Options } from 'msgpackr'

/** What travels between a page and the program, in both directions. */
export type Message =
  | { type: 'request'; id: number; channel: string; args: unknown[] }
  | { type: 'answer'; id: number; value: unknown }
  | { type: 'failure'; id: number; text: string }
  | { type: 'event'; channel: string; args: unknown[] }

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
    encode: message => packer.pack(message) as Uint8Array<ArrayBuffer>,
    decode: bytes => packer.unpack(bytes) as Message,
  }
}

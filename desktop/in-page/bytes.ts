import type { BytesBeside } from '../wire/line'

/** Large bytes travel as requests of their own, under the path that only our pages know. */
export function bytesBeside(key: string): BytesBeside {
  const place = (name: string) => `${key}/bytes/${name}`
  return {
    give: bytes => {
      const name = crypto.randomUUID()
      if (!(bytes instanceof Uint8Array)) throw new TypeError('Pages have no files to give')
      // The program waits for the upload as long as it lasts, and drops it when this page goes.
      void fetch(place(name), { method: 'POST', body: new Blob([bytes as Uint8Array<ArrayBuffer>]) })
      return name
    },
    take: async name => {
      const response = await fetch(place(name))
      if (!response.ok || !response.body) throw new Error('The file could not be read')
      // Piece by piece into one array: `arrayBuffer` fails from 2 GiB on.
      const whole = new Uint8Array(Number(response.headers.get('Content-Length')))
      const reader = response.body.getReader()
      let at = 0
      for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
        whole.set(piece.value, at)
        at += piece.value.length
      }
      if (at < whole.length) throw new Error('The file could not be read')
      return whole
    },
  }
}

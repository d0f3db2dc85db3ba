import type { Clipboard, Page } from '../api'

/** The system's clipboard, reached through a page: the browser already speaks every system's language for it. */
export const createClipboard = (page: () => Page | undefined): Clipboard => {
  const run = async (script: string) => page()?.run(script, { gesture: true })
  return {
    writeText: async text => void (await run(`navigator.clipboard.writeText(${JSON.stringify(text)})`)),
    readText: async () => String((await run('navigator.clipboard.readText()')) ?? ''),
    async writePicture(picture) {
      if (picture.empty) return
      const png = Buffer.from(await picture.png()).toString('base64')
      await run(`navigator.clipboard.write([new ClipboardItem({
        'image/png': new Blob([Uint8Array.from(atob('${png}'), sign => sign.charCodeAt(0))], { type: 'image/png' }),
      })])`)
    },
  }
}

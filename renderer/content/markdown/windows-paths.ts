import type { MarkedExtension } from 'marked'

/**
 * Up to its last backslash: `C:\Users\Jörg Müller\` or `\\server\offers\`. With doubled ones the model has thought of
 * Markdown itself.
 */
const path = /(?:[a-z]:\\(?!\\)|\\\\[\w.-]+\\(?!\\))(?:[^\\/:*?"<>|`\n]+\\(?!\\))*/i
const inText = new RegExp(`(?<![\\p{L}\\d])${path.source}`, 'iu')
const atStart = new RegExp(`^${path.source}`, 'i')

/** In Markdown a backslash hides before a sign: `C:\Users\.ssh` would read "C:\Users.ssh". Not so in Windows' paths. */
export const windowsPaths: MarkedExtension = {
  extensions: [
    {
      name: 'windowsPath',
      level: 'inline',
      start: src => inText.exec(src)?.index,
      tokenizer(src, before) {
        const [raw] = atStart.exec(src) ?? []
        return raw && !/[\p{L}\d]$/u.test(before.at(-1)?.raw ?? '') ? { type: 'text', raw, text: raw } : undefined
      },
    },
  ],
}

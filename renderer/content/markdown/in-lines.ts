import type { MarkedExtension } from 'marked'

/** What models write into their lines, and Markdown has no signs for. */
export const lineExtensions: MarkedExtension = {
  extensions: [
    {
      name: 'footnote',
      level: 'inline',
      start: src => placeOf(src, /\[\^\d/),
      /** `[^1]` in a text, and `[^1]: Words` below it. One that has an address is a link. */
      tokenizer(src, before) {
        const [mark, number] = /^\[\^(\d{1,3})\]/.exec(src) ?? []
        if (!mark || Object.hasOwn(this.lexer.tokens.links, `^${number}`)) return undefined
        const isNote = !before.at(-1) || before.at(-1)?.type === 'br'
        const raw = (isNote && /^\S+\]: ?/.exec(src)?.[0]) || mark
        return { type: 'footnote', raw, number, end: raw === mark ? '' : ' ' }
      },
      renderer: ({ number, end }) => `<sup>${number}</sup>${end}`,
    },
    {
      name: 'marked',
      level: 'inline',
      start: src => placeOf(src, /<(?:kbd|mark|u)>/),
      tokenizer(src) {
        const [raw, tag, text] = /^<(kbd|mark|u)>([^<\n]+)<\/\1>/.exec(src) ?? []
        return raw && text ? { type: 'marked', raw, tag, tokens: this.lexer.inlineTokens(text) } : undefined
      },
      renderer({ tag, tokens }) {
        return `<${tag}>${this.parser.parseInline(tokens ?? [])}</${tag}>`
      },
    },
  ],
}

function placeOf(src: string, pattern: RegExp): number | undefined {
  const place = src.search(pattern)
  return place < 0 ? undefined : place
}

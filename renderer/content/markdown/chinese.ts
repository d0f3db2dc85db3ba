import { type MarkedExtension, Tokenizer, type Tokens } from 'marked'

/**
 * Markdown tells where emphasis and bare addresses end by spaces and Latin punctuation. Chinese has neither, so
 * `**注意：**这里` would keep its stars and an address would swallow the sentence after it. And between `5~10元` and
 * `20~30元` everything would be struck out: it takes two strokes on each side. Nor are the stars in `2*3*4` emphasis.
 */
export const chineseExtensions: MarkedExtension = {
  extensions: [
    {
      name: 'strong',
      level: 'inline',
      start: src => (src.includes('**') ? src.indexOf('**') : undefined),
      tokenizer(src) {
        const match = /^\*\*(?![\s*])((?:`[^`\n]*`|\\[\s\S]|(?!\*\*)[^\\])+)\*\*(?!\*)/.exec(src)
        const text = match?.[1]
        if (!match || !text || /\s$/.test(text) || !chinese.test(src.slice(0, match[0].length + 1))) return undefined
        return { type: 'strong', raw: match[0], text, tokens: this.lexer.inlineTokens(text) }
      },
    },
  ],
  tokenizer: {
    // `[注]: 仅供参考` would be taken for the address of a link, and not show.
    def(src) {
      const [, label = '', target = ''] = /^ {0,3}\[([^\]\n]+)\]:\s*(\S+)/.exec(src) ?? []
      const isWord = (label.startsWith('^') || chinese.test(target)) && !/\/|^#|\.[a-z]+$/i.test(target)
      return isWord ? undefined : false // false: as usual
    },
    /** `##标题`. A single sign may be a tag. */
    heading(src) {
      const marks = /^ {0,3}#{2,6}(?=[^\s#])/.exec(src)?.[0]
      if (!marks || !chinese.test(src.split('\n', 1)[0] ?? '')) return false
      const heading = Tokenizer.prototype.heading.call(this, `${marks} ${src.slice(marks.length)}`)
      return heading && { ...heading, raw: src.slice(0, heading.raw.length - 1) }
    },
    del: src => (src.startsWith('~~') ? false : undefined),
    emStrong(src, _, before = '') {
      if (/^\*+\d/.test(src) && /[\d*]/.test(before)) return undefined
      // What somebody does between what they say: `*（笑）*你好`.
      const [raw, text] = /^\*(?![\s*])([^*\n`\\]*[。！？…：”’」』）】])\*(?=[^\s*])/.exec(src) ?? []
      if (!raw || !text || /[^\s\p{P}]/u.test(before)) return false
      return { type: 'em', raw, text, tokens: this.lexer.inlineTokens(text) }
    },
    url(src) {
      const end = /^(?:https?:\/\/|www\.)[^\s<]*?(?=[，。；：！？、（）《》「」『』【】“”‘’])/i.exec(src)?.[0]
      if (!end) return false
      const href = /^www\./i.test(end) ? `http://${end}` : end
      const link: Tokens.Link = {
        type: 'link',
        raw: end,
        text: end,
        href,
        tokens: [{ type: 'text', raw: end, text: end }],
      }
      return link
    },
  },
}

const chinese = /[\u3000-\u303f\u3400-\u9fff\uff00-\uffef]/

/** What a format is made of, besides letters. Signs of other scripts, such as 年, stand for themselves. */
const part =
  /"[^"]*"|\\[\s\S]|[_*][\s\S]|\[(?:h+|m+|s+|black|blue|cyan|green|magenta|red|white|yellow|color ?\d+|[<>=]{1,2}-?[\d.]+|\$[^[\]"]*|dbnum\d)\]|general|am\/pm|a\/p|e[+-]|[a-z]+|[^a-z"[\]\\]/giy
const ofTimes = /^(?:y{1,4}|m{1,5}|d{1,4}|h{1,2}|s{1,2}|a{3,4}|g{1,3}e{1,2}|e{1,2})+$/i

/**
 * A format as Excel takes it: words go into quotes ("0 kg"). Undefined for what it can't be. One that is wrong would have
 * Excel say that the file is damaged, and forget all looks in it.
 */
export function formatCode(written: string): string | undefined {
  const parts = written.match(part) ?? []
  if (parts.join('') !== written || written.length > 200) return
  const code = parts
    .map(text => (/^[a-z]+$/i.test(text) && !/^general$/i.test(text) && !ofTimes.test(text) ? `"${text}"` : text))
    .join('')
  return parts.filter(text => text === ';').length > 3 ? undefined : code
}

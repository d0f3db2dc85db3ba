const shapes = ['[[ ]]', '[( )]', '([ ])', '(( ))', '{{ }}', '[ ]', '( )', '{ }'].map(signs => signs.split(' '))

const exactly = (signs = '') => signs.replace(/./g, '\\$&')

/** Texts in quotation marks, and labels in the shape of their node, which reach up to where the node ends. */
const nodes = new RegExp(
  `"[^"\\n]*"|(?<=\\w|[^\\0-\\x7f])(?:${shapes
    .map(([open, close]) => `${exactly(open)}(?!")(.+?)${exactly(close)}(?=\\s*(?:$|[-=~<&;]|:::))`)
    .join('|')})`,
  'gm',
)

/**
 * The code of a flow chart with its labels in quotation marks. Models leave them out, and then no bracket may stand in a
 * label: `A[Train (GPU)]` is a fault.
 */
export function withQuotedLabels(code: string): string {
  if (!/^\s*(?:graph|flowchart)\b/.test(code)) return code
  const quoted = (label: string) => `"${label.trim().replaceAll('"', '#quot;')}"`
  return code
    .replace(nodes, (all, ...labels: (string | undefined)[]) => {
      const shape = shapes.findIndex((_, i) => labels[i])
      return shape < 0 ? all : (shapes[shape] ?? []).join(quoted(labels[shape] ?? ''))
    })
    .replace(/\|([^|"\n]+)\|/g, (_, label: string) => `|${quoted(label)}|`)
    .replace(/^(\s*subgraph\s+)([^["\n]*\([^["\n]*)$/gm, (_, start: string, title: string) => start + quoted(title))
}

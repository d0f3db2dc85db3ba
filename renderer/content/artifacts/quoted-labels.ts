const shapes = ['[[ ]]', '[( )]', '([ ])', '(( ))', '{{ }}', '[ ]', '( )', '{ }'].map(signs => signs.split(' '))

const exactly = (signs = '') => signs.replace(/./g, '\\$&')

/** What is in quotation marks, labels of lines, and those in the shape of their node, which go up to where it ends. */
const labels = new RegExp(
  `"[^"\\n]*"|\\|[^|"\\n]+\\||(?<=\\w|[^\\0-\\x7f])(?:${shapes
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
    .replace(labels, (all, ...inShapes: (string | undefined)[]) => {
      if (all.startsWith('|')) return `|${quoted(all.slice(1, -1))}|`
      const shape = shapes.findIndex((_, i) => inShapes[i])
      return shape < 0 ? all : (shapes[shape] ?? []).join(quoted(inShapes[shape] ?? ''))
    })
    .replace(/^(\s*subgraph\s+)([^["\n]*\([^["\n]*)$/gm, (_, start: string, title: string) => start + quoted(title))
}

const shapes = ['[[ ]]', '[( )]', '([ ])', '(( ))', '{{ }}', '[ ]', '( )', '{ }'].map(signs => signs.split(' '))

const exactly = (signs = '') => signs.replace(/./g, '\\$&')

/** What is in quotation marks, labels of lines, and those in the shape of their node, which go up to where it ends. */
const labels = new RegExp(
  `"[^"\\n]*"|\\|[^|"\\n]+\\||(?<=\\w|[^\\0-\\x7f])(?:${shapes
    .map(([open, close]) => `${exactly(open)}(?!")(.+?)${exactly(close)}(?=\\s*(?:$|[-=~<&;]|:::))`)
    .join('|')})`,
  'gm',
)

const quoted = (label: string) => `"${label.trim().replaceAll('"', '#quot;')}"`

/** Quotes the words between two parts of a line, if they aren't. */
function quoteAfter(code: string, start: string, end: string): string {
  const pattern = new RegExp(`^([ \\t]*${start})([^"\\s[][^"\\n[]*?)(?=[ \\t]*${end})`, 'gm')
  return code.replace(pattern, (_, before: string, words: string) => before + quoted(words))
}

function flowChart(code: string): string {
  return code
    .replace(labels, (all, ...inShapes: (string | undefined)[]) => {
      if (all.startsWith('|')) return `|${quoted(all.slice(1, -1))}|`
      const shape = shapes.findIndex((_, i) => inShapes[i])
      return shape < 0 ? all : (shapes[shape] ?? []).join(quoted(inShapes[shape] ?? ''))
    })
    .replace(
      /^(\s*subgraph\s+)([^["\n]*[(、，：][^["\n]*)$/gm,
      (_, start: string, title: string) => start + quoted(title),
    )
}

function chart(code: string): string {
  const titled = quoteAfter(code, 'title\\s+', '$')
  const named = quoteAfter(titled, '(?:bar|line|[xy]-axis)\\s+(?![\\d.]+\\s*-->)', '(?:\\[|[\\d.]+\\s*-->|$)')
  const withQuotes = (name: string) => (name.includes('"') ? name.trim() : quoted(name))
  return named.replace(/^(\s*x-axis\b.*\[)([^\]\n]*)(?=\])/gm, (_, start: string, names: string) => {
    return start + names.split(',').map(withQuotes).join(', ')
  })
}

function quadrants(code: string): string {
  const axes = code.replace(/^(\s*[xy]-axis\s+)([^"\n]+)$/gm, (_, start: string, ends: string) => {
    return start + ends.split('-->').map(quoted).join(' --> ')
  })
  return quoteAfter(quoteAfter(axes, 'quadrant-\\d\\s+', '$'), '', ':\\s*\\[')
}

/** By the kind of a diagram, what models leave out in its code. */
const menders: [kind: RegExp, mend: (code: string) => string][] = [
  [/^\s*(?:graph|flowchart)\b/m, flowChart],
  [/^\s*sequenceDiagram/m, code => code.replace(/(?<!#\w+);(?=.*\S)/g, '#59;')], // it would end the line
  [/^\s*xychart/m, chart],
  [/^\s*quadrantChart/m, quadrants],
  [/^\s*pie\b/m, code => quoteAfter(code, '', ':\\s*[\\d.]+\\s*$')],
]

/**
 * The code of a diagram with its labels in quotation marks. Models leave them out, and then no bracket may stand in a
 * label, and no Chinese in a chart: `A[Train (GPU)]` is a fault.
 */
export function withQuotedLabels(code: string): string {
  return menders.find(([kind]) => kind.test(code))?.[1](code) ?? code
}

/** In a mind map, `Algebra (linear)` is no fault, but a node that is called "linear". */
export function withWholeNames(code: string): string {
  if (!/^\s*mindmap/m.test(code)) return code
  return code.replace(/^([ \t]+)([^\s"()[\]{}][^"()[\]{}\n]*\s\([^"\n]*)$/gm, (_, indent: string, name: string) => {
    return `${indent}[${quoted(name)}]`
  })
}

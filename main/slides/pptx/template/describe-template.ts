import type { LoadedTemplate } from './read-template'

/** One line for the model. */
export function describeTemplate(id: string, { name, parts, wide, designs, colors, fonts }: LoadedTemplate): string {
  const shape = parts.size.cx > parts.size.cy ? '4:3 or so' : 'portrait'
  const faces = joined('; ', fonts.head, fonts.body)
  const facts = joined(
    ' · ',
    wide ? '16:9' : `not 16:9 (${shape}) — only its colours and typefaces can be used`,
    designs.length > 0 && `designs: ${designs.slice(0, 12).join(', ')}`,
    joined(', ', colors.accent && `main colour ${colors.accent}`, colors.accent2 && `second ${colors.accent2}`),
    faces && `typefaces: ${faces}`,
  )
  return `- ${id} "${name}" — ${facts}`
}

function joined(separator: string, ...texts: (string | false | undefined)[]): string {
  return texts.filter(Boolean).join(separator)
}

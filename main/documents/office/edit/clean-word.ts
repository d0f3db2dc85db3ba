import { translate } from '../../../../shared/texts/translate'
import type { OfficePackage } from '../../../shell/disk/office-package'
import type { WordOrders } from '../restyle/word-orders'

/** Makes a Word file fit to be sent out: `part` is the main one. Answers what was done, by the lines that asked for it. */
export async function cleanWord(
  file: OfficePackage,
  part: string,
  { acceptsChanges, dropsComments }: WordOrders,
): Promise<Map<string, string>> {
  const done = new Map<string, string>()
  if (!acceptsChanges && !dropsComments) return done
  const links = await file.linksOf(part)
  const texts = links.filter(({ kind }) => /^(?:header|footer|footnotes|endnotes)$/.test(kind)).map(({ part }) => part)
  let [changes, comments] = [0, 0]
  for (const name of new Set([part, ...texts])) {
    let xml = await file.text(name)
    changes += xml.match(change)?.length ?? 0
    comments += xml.match(/<w:commentReference\s/g)?.length ?? 0
    if (acceptsChanges) xml = withChanges(xml)
    if (dropsComments) xml = withoutComments(xml)
    file.putXml(name, xml)
  }
  if (acceptsChanges) {
    done.set(acceptsChanges, translate('接受 {0} 处修订', changes))
    const settings = links.find(({ kind }) => kind === 'settings')?.part
    // Else Word would go on noting what its reader types.
    if (settings) file.putXml(settings, (await file.text(settings)).replace(/<w:trackRevisions(?:\s[^<>]*)?\/>/g, ''))
  }
  if (!dropsComments) return done
  done.set(dropsComments, translate('删除 {0} 条批注', comments))
  file.setRelationships(
    part,
    links.filter(({ kind }) => !/^(?:comments\w*|people)$/.test(kind)),
  )
  await file.dropOrphans()
  return done
}

/** As Word counts them: the mark of a paragraph goes with its words, but a row has only its mark. */
const change =
  /<w:trPr>(?:(?!<\/?w:trPr>)[\s\S])*<w:(?:ins|del)\s|<w:(?:(?:ins|del|moveFrom|moveTo)\s[^<>]*[^<>/]|\w+Change(?:\s[^<>]*)?)>/g

/** As Word's "Accept all": what was taken out is gone, what came is text like any other. */
function withChanges(xml: string): string {
  const rows = xml.replace(/<w:tr[ >](?:(?!<w:tr[ >]|<\/w:tr>)[\s\S])*<\/w:tr>/g, row =>
    /<w:trPr>(?:(?!<\/?w:trPr>)[\s\S])*<w:del\s/.test(row) ? '' : row,
  )
  return withoutElements(joined(rows), /^w:(?:del|moveFrom|\w+Change)$/)
    .replace(/<\/?w:(?:ins|moveTo)(?:\s[^<>]*)?>/g, '')
    .replace(/<w:(?:move(?:From|To)Range(?:Start|End)|cellIns)(?:\s[^<>]*)?\/>/g, '')
}

/** A paragraph whose end was taken out goes on in the next one. */
function joined(xml: string): string {
  let waiting = ''
  const pieces = xml.split(/(?<=<\/w:p>)/)
  return pieces
    .map((piece, i) => {
      const start = Math.max(piece.lastIndexOf('<w:p>'), piece.lastIndexOf('<w:p '))
      if (start < 0) return piece
      const [, open = '', settings = '', words = ''] =
        /^(<w:p(?:\s[^<>]*)?>)(<w:pPr>[\s\S]*?<\/w:pPr>|<w:pPr\/>)?([\s\S]*)<\/w:p>$/.exec(piece.slice(start)) ?? []
      if (!open) return piece
      const all = waiting + words
      waiting = ''
      const isGone = /<w:rPr>(?:(?!<\/?w:rPr>|<w:rPrChange)[\s\S])*<w:del\s/.test(settings)
      if (!isGone || !/^\s*<w:p[ >]/.test(pieces[i + 1] ?? ''))
        return `${piece.slice(0, start)}${open}${settings}${all}</w:p>`
      waiting = all
      return piece.slice(0, start)
    })
    .join('')
}

function withoutComments(xml: string): string {
  return xml
    .replace(/<w:commentRange(?:Start|End)(?:\s[^<>]*)?\/>/g, '')
    .replace(/<w:r(?:\s[^<>]*)?>(?:(?!<\/?w:r[ >])[\s\S])*<w:commentReference\s[^<>]*\/>\s*<\/w:r>/g, '')
}

/** With all that is in them. */
function withoutElements(xml: string, names: RegExp): string {
  let [kept, from, depth] = ['', 0, 0]
  for (const { index, 0: tag, 1: closes, 2: name = '', 3: isEmpty } of xml.matchAll(/<(\/?)([\w:]+)[^<>]*?(\/?)>/g)) {
    if (!names.test(name)) continue
    if (depth === 0) kept += xml.slice(from, index)
    if (!isEmpty) depth += closes ? -1 : 1
    from = index + tag.length
  }
  return kept + xml.slice(from)
}

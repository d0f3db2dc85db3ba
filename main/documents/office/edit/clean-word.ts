import { translate } from '../../../../shared/texts/translate'
import { OfficePackage } from '../../../shell/disk/office-package'
import type { WordOrders } from '../restyle/word-orders'

/** Makes a Word file fit to be sent out: `part` is the main one. Answers what was done, by the lines that asked for it. */
export async function cleanWord(
  file: OfficePackage,
  part: string,
  { acceptsChanges, dropsComments }: WordOrders,
): Promise<Map<string, string>> {
  const done = new Map<string, string>()
  if (!acceptsChanges && !dropsComments) return done
  const { changes, comments } = await clean(file, part, Boolean(acceptsChanges), Boolean(dropsComments))
  if (acceptsChanges) done.set(acceptsChanges, translate('接受 {0} 处修订', changes))
  if (dropsComments) done.set(dropsComments, translate('删除 {0} 条批注', comments))
  return done
}

/** A Word file as it is once all changes are accepted. Null where there are none. */
export async function acceptedWord(bytes: Uint8Array): Promise<Uint8Array | null> {
  const file = await OfficePackage.open(Buffer.from(bytes)).catch(() => null) // one with a password is no archive
  const main = (await file?.linksOf(''))?.find(({ kind }) => kind === 'officeDocument')?.part
  return file && main && (await clean(file, main, true, false)).changes > 0 ? file.bytes() : null
}

/** Answers how many there were. */
async function clean(file: OfficePackage, part: string, acceptsChanges: boolean, dropsComments: boolean) {
  const links = await file.linksOf(part)
  const texts = links.filter(({ kind }) => /^(?:header|footer|footnotes|endnotes)$/.test(kind)).map(({ part }) => part)
  let [changes, comments] = [0, 0]
  for (const name of new Set([part, ...texts])) {
    const xml = await file.text(name)
    const accepted = acceptsChanges ? withChanges(xml) : xml
    if (accepted !== xml) changes += xml.match(change)?.length || 1 // it may be only the end of a paragraph
    comments += xml.match(/<w:commentReference\s/g)?.length ?? 0
    await file.rewrite(name, dropsComments ? withoutComments(accepted) : accepted)
  }
  const settings = acceptsChanges && links.find(({ kind }) => kind === 'settings')?.part
  // Else Word would go on noting what its reader types.
  if (settings) file.putXml(settings, (await file.text(settings)).replace(/<w:trackRevisions(?:\s[^<>]*)?\/>/g, ''))
  if (dropsComments) {
    const left = await file.linksOf(part)
    file.setRelationships(
      part,
      left.filter(({ kind }) => !/^(?:comments\w*|people)$/.test(kind)),
    )
    await file.dropOrphans()
  }
  return { changes, comments }
}

/** As Word counts them: the mark of a paragraph goes with its words, but a row has only its mark. */
const change =
  /<w:trPr>(?:(?!<\/?w:trPr>)[\s\S])*<w:(?:ins|del)\s|<w:(?:(?:ins|del|moveFrom|moveTo)\s[^<>]*[^<>/]|\w+Change(?:\s[^<>]*)?)>/g

/** As Word's "Accept all": what was taken out is gone, what came is text like any other. */
function withChanges(xml: string): string {
  const rows = xml.replace(/<w:tr[ >](?:(?!<w:tr[ >]|<\/w:tr>)[\s\S])*<\/w:tr>/g, row =>
    /<w:trPr>(?:(?!<\/?w:trPr>)[\s\S])*<w:del\s/.test(row) ? '' : row,
  )
  return withoutElements(joined(rows, endGone), /^w:(?:del|moveFrom|\w+Change)$/)
    .replace(/<\/?w:(?:ins|moveTo)(?:\s[^<>]*)?>/g, '')
    .replace(/<w:(?:move(?:From|To)Range(?:Start|End)|cellIns)(?:\s[^<>]*)?\/>/g, '')
}

const endGone = /<w:rPr>(?:(?!<\/?w:rPr>|<w:rPrChange)[\s\S])*<w:(?:del|moveFrom)\s/

/** A paragraph whose end `isGone`, by its settings, goes on in the next one. */
export function joined(xml: string, isGone: RegExp): string {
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
      if (!isGone.test(settings) || !/^\s*<w:p[ >]/.test(pieces[i + 1] ?? ''))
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

import type { PictureFormat, Size } from '../../../../desktop'
import { lookUp } from '../../../../shared/basics/look-up'
import { asText, decodePercent, numberBetween } from '../../../../shared/basics/values'
import { translate } from '../../../../shared/texts/translate'
import { ToolInputError } from '../../../../shared/tools/tool-failure'
import { heicToJpeg } from '../../../shell'
import type { FileToolContext } from '../../file-tool'
import { partFile } from '../../pages/folder-page'
import type { Edit } from '../edit/new-content'

const formats: Record<string, PictureFormat> = { '.jpg': 'jpeg', '.jpeg': 'jpeg', '.png': 'png', '.webp': 'webp' }

/** By its ending: a format in which pictures can be written. */
export const isPictureName = (ending: string) => Object.hasOwn(formats, ending)

export type FittedPicture = { bytes: Uint8Array } & Size

/** What is asked of a picture, in the arguments of a call. */
export function pictureLimits({ pixels, max_kb }: Record<string, unknown>) {
  const most = numberBetween(max_kb, 0, 0, 1e6) * 1000 || Number.POSITIVE_INFINITY
  const wish = asText(pixels).toLowerCase()
  const [given = '', turned = ''] = wish.split('turned')
  const [size = '', cut = ''] = given.split('of')
  const turn = ((Math.round(Number.parseFloat(turned) / 90) % 4) + 4) % 4
  const [width, height] = numbersIn(size).map(side => Math.min(side, 8000))
  const [x = 0, y = 0, partWidth, partHeight = partWidth] = numbersIn(cut)
  const unknown = /[a-wyz]{3,}/.exec(wish.replace(/turned|pixels|px|wide|high/g, ''))?.[0]
  if (unknown) throw new ToolInputError(translate('pixels 里不认识“{0}”', unknown))
  return {
    most,
    size: width ? (/^\s*x/.test(size) ? { height: width } : { width, height }) : undefined,
    turn: turn ? ((turn * 90) as 90 | 180 | 270) : undefined,
    part: partWidth && partHeight ? { x, y, width: partWidth, height: partHeight } : undefined,
  }
}

const numbersIn = (text: string) => (text.match(/\d+(\.\d+)?/g) ?? []).map(Number)

/** A picture in the format of its new ending. Null when the one is no picture or the other no format for it. */
export async function fitPicture(
  bytes: Uint8Array,
  ending: string,
  limits: ReturnType<typeof pictureLimits>,
  { browser }: FileToolContext,
): Promise<FittedPicture | null> {
  const format = lookUp(formats, ending)
  const pictures = browser?.platform.pictures
  return format && pictures ? pictures.encode((await heicToJpeg(bytes, pictures)) ?? bytes, format, limits) : null
}

const picture = String.raw`!\[([^\]\n]*)\]\(<?((?:[^()\n]|\([^()\n]*\))+?)>?\)`
/** Where pictures may stand, and how heavy they may be. */
const places = {
  word: { marks: new RegExp(picture, 'g'), max_kb: 3000 },
  /** Alone in a cell, or as its `value: …`. */
  cell: { marks: new RegExp(`(?<=(?:^|[\\t,;"]|value:) *)${picture}(?= *(?:$|[\\t,;"}]))`, 'gm'), max_kb: 200 },
}

/** Those that an edit brings into an Office file. A mark that it only quotes may be text. */
export async function newPictures(
  { path, old, next }: Pick<Edit, 'path' | 'old' | 'next'>,
  place: keyof typeof places,
  context: FileToolContext,
) {
  const { marks, max_kb } = places[place]
  const pictures = []
  for (const [mark, name = '', source = ''] of next.matchAll(marks)) {
    const found = await partFile(decodePercent(source), { html: '', path }, context)
    const ending = found?.ext === 'png' ? '.png' : '.jpg'
    const picture = found && (await fitPicture(found.bytes, ending, pictureLimits({ max_kb }), context))
    if (picture) pictures.push({ ...picture, mark, name, sign: String.fromCodePoint(0xf0000 + pictures.length) })
    else if (!old.includes(mark)) throw new ToolInputError(translate('「{0}」不是能用的图片', source))
  }
  return pictures
}

/**
 * What is written for an Excel file, with signs in the place of its pictures. `read` is its text now, in which a cell with a
 * picture is empty: in a piece to replace, the mark of one means that it stays.
 */
export async function withCellPictures<Text extends Parameters<typeof newPictures>[0]>(
  text: Text,
  read: string,
  context: FileToolContext,
) {
  const kept = Array.from(text.old.matchAll(places.word.marks), ([mark]) => mark).filter(mark => !read.includes(mark))
  const [old = '', next = ''] = [text.old, text.next].map(written =>
    kept.reduce((all, mark) => all.replaceAll(mark, ''), written),
  )
  const known = old.trim() || !text.old ? { ...text, old, next } : text
  const pictures = await newPictures(known, 'cell', context)
  const signed = pictures.reduce((all, { mark, sign }) => all.replaceAll(mark, sign), known.next)
  return { ...known, next: signed, pictures }
}

import { el, type Markup, wrap } from '../../../../shared/office/write-xml'
import { schemeFill, solidFill, typefaces } from '../slide/paint'

/** Masters and layouts are numbered in one row, which begins here. */
export const masterId = 2147483648

export const masterColors = '<p:clrMapOvr><a:masterClrMapping/></p:clrMapOvr>'

const groupHeader =
  '<p:nvGrpSpPr><p:cNvPr id="1" name=""/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm>' +
  '<a:off x="0" y="0"/><a:ext cx="0" cy="0"/><a:chOff x="0" y="0"/><a:chExt cx="0" cy="0"/></a:xfrm></p:grpSpPr>'

export function shapeTree(...shapes: Markup[]): string {
  return wrap('p:spTree', groupHeader, ...shapes)
}

export function background(color: string): string {
  return wrap('p:bg', wrap('p:bgPr', solidFill(color), '<a:effectLst/>'))
}

/** The theme's major (heading) or minor typefaces. */
export function themeFaces(font: 'mj' | 'mn'): string {
  return typefaces({ latin: `+${font}-lt`, ea: `+${font}-ea`, cs: `+${font}-cs` })
}

/** How words look in a place of a master. `sz` is in hundredths of a point. */
export function textLevel(level: number, sz: number, font: 'mj' | 'mn' = 'mn'): string {
  const look = el('a:defRPr', { sz, b: font === 'mj' ? 1 : 0 }, schemeFill('tx1'), themeFaces(font))
  return el(`a:lvl${level}pPr`, { marL: (level - 1) * 457200, algn: 'l' }, look)
}

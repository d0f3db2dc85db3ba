// Pieces of a PowerPoint template's XML, for tests on both sides. Lengths are points of a slide that is 960 wide.

const schemas = 'http://schemas.openxmlformats.org'

/**
 * Declared once on each root: the pieces below use these prefixes without declaring them.
 */
export const prefixes = `xmlns:a="${schemas}/drawingml/2006/main" xmlns:p="${schemas}/presentationml/2006/main" xmlns:r="${schemas}/officeDocument/2006/relationships"`

export type At = [x: number, y: number, w: number, h: number]

/**
 * `inner` comes behind the extent, where a group keeps the place and size of its children's own
 * grid.
 */
export function xfrm(at: At, attributes = '', inner = ''): string {
  // Office counts 12700 units to a point, so the full width of 960 becomes 12192000.
  const [x, y, cx, cy] = at.map(points => points * 12700)
  return `<a:xfrm ${attributes}><a:off x="${x}" y="${y}"/><a:ext cx="${cx}" cy="${cy}"/>${inner}</a:xfrm>`
}

export const fill = (color: string) => `<a:solidFill><a:srgbClr val="${color}"/></a:solidFill>`
export const background = (color: string) => `<p:bg><p:bgPr>${fill(color)}</p:bgPr></p:bg>`

/**
 * A text body goes into `more`, and the mark that makes the shape a placeholder into `nvPr`.
 */
export function shape(spPr: string, more = '', nvPr = ''): string {
  return `<p:sp><p:nvSpPr><p:cNvPr id="2" name=""/><p:cNvSpPr/><p:nvPr>${nvPr}</p:nvPr></p:nvSpPr><p:spPr>${spPr}</p:spPr>${more}</p:sp>`
}

export const block = (at: At, color = '112233') => shape(`${xfrm(at)}<a:prstGeom prst="rect"/>${fill(color)}`)

/**
 * `text` goes in as it is, so "&" and "<" must come escaped. Insets that are left out would have
 * defaults, which move the words off the edge of the box.
 */
export function textBody(text: string, size?: number): string {
  // Hundredths of a point: 18 becomes 1800. Without a size the run inherits one, as in
  // `placeholder`.
  const look = size ? `<a:rPr sz="${size * 100}"/>` : ''
  return `<p:txBody><a:bodyPr lIns="0" tIns="0" rIns="0" bIns="0"/><a:p><a:r>${look}<a:t>${text}</a:t></a:r></a:p></p:txBody>`
}

export const words = (text: string, at: At, size = 18) => shape(xfrm(at), textBody(text, size))

/** Without a place it inherits one. */
export const placeholder = (type: string, at?: At, text = '') =>
  shape(at ? xfrm(at) : '', textBody(text), `<p:ph type="${type}"/>`)

/**
 * `id` is that of a relationship of the sheet, not a file name.
 */
export function picture(id: string, at: At, crop = ''): string {
  return `<p:pic><p:nvPicPr><p:cNvPr id="3" name=""/></p:nvPicPr><p:blipFill><a:blip r:embed="${id}"/>${crop}</p:blipFill><p:spPr>${xfrm(at)}</p:spPr></p:pic>`
}

/** A master, a layout or a slide. */
export function sheet(
  root: string,
  shapes: string[],
  { attributes = '', name = '', bg = '', after = '' } = {},
): string {
  // The format wants `bg` before the shape tree, and `after` holds what follows the common data,
  // such as a master's colour map.
  return `<p:${root} ${prefixes} ${attributes}><p:cSld name="${name}">${bg}<p:spTree>${shapes.join('')}</p:spTree></p:cSld>${after}</p:${root}>`
}

/**
 * "phClr" stands for the colour given where a style is used. Of the system colours only lt1 has no
 * lastClr, so a reader must know it by its name.
 */
export const themeXml = `<a:theme ${prefixes}><a:themeElements>
  <a:clrScheme>
    <a:dk1><a:sysClr val="windowText" lastClr="000000"/></a:dk1><a:lt1><a:sysClr val="window"/></a:lt1>
    <a:accent1><a:sysClr val="highlight" lastClr="4472c4"/></a:accent1><a:accent2><a:srgbClr val="ED7D31"/></a:accent2>
  </a:clrScheme>
  <a:fontScheme>
    <a:majorFont><a:latin typeface="Calibri"/><a:ea typeface=""/><a:font script="Hans" typeface="等线"/></a:majorFont>
    <a:minorFont><a:latin typeface="Arial"/></a:minorFont>
  </a:fontScheme>
  <a:fmtScheme>
    <a:fillStyleLst><a:solidFill><a:schemeClr val="phClr"/></a:solidFill></a:fillStyleLst>
    <a:lnStyleLst><a:ln w="25400"><a:solidFill><a:schemeClr val="phClr"/></a:solidFill></a:ln></a:lnStyleLst>
    <a:bgFillStyleLst><a:solidFill><a:schemeClr val="phClr"><a:shade val="50000"/></a:schemeClr></a:solidFill></a:bgFillStyleLst>
  </a:fmtScheme>
</a:themeElements></a:theme>`

import { encoded, newCanvas, type Pen } from '../../pictures/canvas'
import { type FieldSize, linesIn } from './field-lines'

/**
 * The reader draws no values for which a form has no font, such as Chinese ones, and leaves it to the program that shows
 * the form. Many don't, and the field seems to be empty. So it gets a picture of its value. `rights`: what the owner of
 * a locked file allows others, null for any other.
 */
export async function withDrawnValues(saved: Uint8Array, rights: number[] | null): Promise<Uint8Array> {
  const lib = await import('@cantoo/pdf-lib')
  const pdf = await lib.PDFDocument.load(saved, {
    password: '',
    forIncrementalUpdate: !rights, // signatures hold for the file as it was
    preserveXFA: true,
    updateMetadata: false,
    parseSpeed: lib.ParseSpeeds.Fastest,
  })
  const form = pdf.getForm()
  const places = form.getFields().flatMap(field => field.acroField.getWidgets().map(widget => ({ field, widget })))
  const undrawn = places
    .filter(({ widget }) => !widget.AP())
    .map(place => ({ ...place, value: place.field.acroField.V() }))
  const texts = undrawn.flatMap(({ value, ...place }) => {
    const isText = value instanceof lib.PDFString || value instanceof lib.PDFHexString
    return isText && value.decodeText() ? { ...place, text: value.decodeText() } : []
  })
  const asked = lib.PDFName.of('NeedAppearances')
  if (texts.length === 0 && !form.acroForm.dict.has(asked)) return saved

  for (const { field, widget, text } of texts) {
    const { width, height } = widget.getRectangle()
    const written = widget.getDefaultAppearance() ?? field.acroField.getDefaultAppearance() ?? ''
    const size = Number(/([\d.]+) Tf/.exec(written)?.[1])
    const isLong = field instanceof lib.PDFTextField && field.isMultiline()
    const align = field instanceof lib.PDFTextField ? field.getAlignment() : lib.TextAlignment.Left
    const pen = drawn(text, { width, height, size, isLong, align: alignments[align] })
    const picture = await pdf.embedPng(encoded(pen, 'image/png'))
    const look = widget.getAppearanceCharacteristics()
    const border = widget.getBorderStyle()?.getWidth() ?? 1
    const straight = { rotate: lib.degrees(0), xSkew: lib.degrees(0), ySkew: lib.degrees(0) }
    const frame = lib.drawRectangle({
      ...{ x: border / 2, y: border / 2, width: width - border, height: height - border, ...straight },
      color: lib.componentsToColor(look?.getBackgroundColor()),
      borderColor: lib.componentsToColor(look?.getBorderColor()),
      borderWidth: border,
    })
    const drawing = pdf.context.formXObject(
      [...frame, ...lib.drawImage('Value', { x: 0, y: 0, width, height, ...straight })],
      { BBox: [0, 0, width, height], Resources: { XObject: { Value: picture.ref } } },
    )
    widget.setNormalAppearance(pdf.context.register(drawing))
  }
  // Else some programs would draw all values anew, with a font that lacks the letters. Ticks are left to them.
  if (undrawn.every(({ value }) => !(value instanceof lib.PDFName))) form.acroForm.dict.delete(asked)
  if (rights) pdf.encrypt({ ownerPassword: crypto.randomUUID(), permissions: permissionsOf(rights) })
  return pdf.save({
    useObjectStreams: pdf.context.pdfFileDetails.useObjectStreams,
    objectsPerTick: Number.POSITIVE_INFINITY,
    updateFieldAppearances: false,
  })
}

/** Each has its bit. */
function permissionsOf(rights: number[]) {
  const may = (bit: number) => rights.includes(2 ** bit)
  return {
    printing: may(11) ? ('highResolution' as const) : may(2) && ('lowResolution' as const),
    modifying: may(3),
    copying: may(4),
    annotating: may(5),
    fillingForms: may(8),
    contentAccessibility: may(9),
    documentAssembly: may(10),
  }
}

const alignments = ['left', 'center', 'right'] as const

interface Style extends FieldSize {
  align: (typeof alignments)[number]
}

/** Dots to a point: as sharp as print. */
const dots = 5

/** A text as its field would show it. */
function drawn(text: string, { align, ...field }: Style): Pen {
  const { width, height } = field
  const pen = newCanvas({ w: Math.max(8, width * dots), h: Math.max(8, height * dots) })
  pen.scale(dots, dots)
  const { lines, step, font } = linesIn(text, field)
  pen.font = font
  pen.textAlign = align
  pen.textBaseline = 'middle'
  const x = { left: 2, center: width / 2, right: width - 2 }[align]
  for (const [i, line] of lines.entries()) pen.fillText(line, x, step * (i + 0.5))
  return pen
}

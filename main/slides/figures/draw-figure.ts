/*
 * Turns SVG, Mermaid or HTML code into a stored PNG that has an entry in the conversation's media
 * index. A call takes one of three paths: code given in it is drawn at once, an id alone gives
 * back the old code, and an id with edits has that code patched and drawn as a new entry. Both
 * drawing paths meet in `draw`, which checks the arguments, renders them in the slides window,
 * stores the file and only then adds the entry. The arguments kept in that entry are what a later
 * change starts from, so they must suffice to draw the figure again.
 */
import { oneOf } from '../../../shared/basics/values'
import { rewriteHtmlMedia } from '../../../shared/media/media-in-html'
import { textPart } from '../../../shared/models/provider-messages'
import { themeNames } from '../../../shared/slides/deck'
import type { Drawing } from '../../../shared/slides/jobs'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { DrawToolMeta } from '../../../shared/tools/tool-cards'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { Refusal } from '../../../shared/tools/tool-failure'
import { picturePart, readAttachment } from '../../chat'
import { storeFile, withDrawnCodes } from '../../shell'
import { drawingFault, drawingKindIn } from '../deck/content'
import { checkHtmlMedia, mediaCheck } from '../deck/deck-media'
import { codeText, type Fields, listOf, numberOf, textField } from '../deck/fields'
import { Place } from '../deck/place'
import { deckFileName, guarded, type SlidesCall, type SlidesContext } from '../tool-context'
import { drawFigure } from '../window/pictures'
import { textEdits, withTextEdits } from './text-edits'

const { text, integer, choice } = toolArgument

/**
 * `drawingOf` falls back to white for a value that isn't listed here; transparent also marks the
 * card as `clear`.
 */
const backgrounds = ['white', 'transparent', 'theme'] as const

export const drawFigureToolDef = functionTool(
  'draw_figure',
  [
    'Draw a figure from code and show it to the user as a sharp picture (PNG): SVG you write (schematics, research framework and technical-route diagrams, architecture diagrams, annotated illustrations, icons), a Mermaid diagram (flowchart, sequence, class, state, gantt, timeline, mindmap), or HTML + CSS without scripts (rich layouts: cards, badges, gradients, typography).',
    'The figure gets an id (i…) in the media list, for slides too.',
    'Design it like a top information designer: a clear hierarchy, aligned edges, generous spacing, one or two accent colours, nothing crowded; text in "Microsoft YaHei", "Segoe UI", sans-serif; nothing is fetched from the network (in HTML, use pictures of the conversation by id, <img src="i3">, or by their zivel-file address; <img src="qr:https://…"> is a QR code).',
  ].join(' '),
  {
    svg: text('A complete SVG document (with a viewBox).'),
    mermaid: text('Mermaid code.'),
    html: text('HTML with inline CSS (no scripts), laid out in a box of width × height px.'),
    width: integer("Px (default: the SVG's own size, else 1600)."),
    height: integer("Px (default: the SVG's own size, else 900)."),
    background: choice(backgrounds, 'Default white (transparent for putting over something else).'),
    theme: choice(themeNames, 'Colours for a Mermaid diagram (default clarity).'),
    name: text('A short file name.'),
    from: text(
      'To change a figure drawn before: its id. With edits, it is drawn anew; without edits or code, you see it and its code.',
    ),
    edits: textEdits,
  },
)

/**
 * The work runs inside `guarded`, so that a Refusal thrown at any depth below ends as a failed
 * result instead of a rejected call.
 */
export function runDrawFigure(call: SlidesCall, context: SlidesContext): Promise<ToolResult> {
  const guard = { meta: { kind: 'draw' }, signal: context.signal, name: 'draw_figure', explain }
  return guarded(guard, async () => {
    const { args, show } = call
    const { from, edits, ...given } = args
    // Code in the call wins: `from` isn't even looked up then, so an unknown id beside new code
    // causes no refusal, and edits beside it are dropped.
    const old = drawingKindIn(given) ? undefined : figureBefore(from, context)
    if (!old) return draw(given, context, show)
    const { id, kind, code } = old
    const changes = listOf(edits)
    // Without edits this only reads: nothing is drawn and no entry is added, even if other
    // settings came with the id.
    if (changes.length === 0) {
      const png = context.look ? await readAttachment(old.ref, context.attachments) : null
      const look = png ? [textPart(`[Tavrin: ${id}]`), picturePart('image/png', png.bytes)] : undefined
      return { ok: true, text: `The ${kind} of ${id}:\n${code}`, meta: { kind: 'draw', lang: kind }, look }
    }
    // The order matters: old settings first, then those of this call, then the patched code. A
    // figure drawn with width 300 on transparent keeps both when only a colour is edited, and a
    // blank `svg` in the call can't overwrite the patched one.
    const all = { ...old.args, ...given, [kind]: withTextEdits(code, changes) }
    const drawn = await draw(all, context, show)
    // The call itself held only an id and edits, so the merged arguments go along with the card.
    return { ...drawn, meta: { ...drawn.meta, args: all } }
  })
}

async function draw(args: Fields, context: SlidesContext, show: SlidesCall['show']): Promise<ToolResult> {
  const { signal } = context
  const drawing = drawingOf(args, context)
  // This changes the drawing and not `args`, so a later edit works on the code as it was written,
  // without what is put in here.
  if (drawing.kind === 'html') drawing.code = await withDrawnCodes(drawing.code)
  const card: DrawToolMeta = { kind: 'draw', lang: drawing.kind }
  // The card goes out before the slow part, with only its kind and language; the final meta
  // extends the same object.
  show(card)
  // `w` and `h` are those of the finished picture, not the ones asked for: width 300 with a
  // viewBox of 400 × 300 comes back as 600 × 450.
  const { png, w, h } = await drawFigure(context.window, drawing, signal)
  // A call stopped while it was being drawn ends here, before it leaves a file or an index entry
  // behind.
  signal.throwIfAborted()
  const name = deckFileName(textField(args.name, 60) || translate('示意图'), 'png')
  const src = await storeFile(context, name, png)
  // `args` is what `figureBefore` reads later: without it the figure could be shown but not
  // changed.
  const { id } = context.index.add({ kind: 'image', ref: src, name, w, h, from: 'draw', args })
  const check = `[Tavrin: the figure ${id} as drawn — check it is clear, aligned and nothing overlaps]`
  return {
    ok: true,
    text: `Done: ${id} — a ${w}×${h} picture (PNG), shown to the user, who can save it. Use it by id, as on slides (image: "${id}").`,
    meta: { ...card, id, src, name, w, h, ...(drawing.background === 'transparent' && { clear: true }) },
    look: context.look === 'full' ? [textPart(check), picturePart('image/png', png)] : undefined,
  }
}

/** The figure that is to be changed. */
function figureBefore(from: unknown, { index }: SlidesContext) {
  // Without an id there is nothing to look up; `draw` then refuses the call if it has no code
  // either.
  const wanted = textField(from)
  if (!wanted) return undefined
  // The two defaults let an unknown id and a picture that wasn't drawn from code end alike: no
  // kind is found, and the refusal below follows.
  const { id, ref, args = {} } = index.find(wanted) ?? {}
  const kind = drawingKindIn(args)
  if (!kind) throw new Refusal(translate('没有这张示意图'), `${wanted} is no figure drawn here: give its code.`)
  return { id, ref, kind, args, code: codeText(args[kind]).trim() }
}

function drawingOf(args: Fields, context: SlidesContext): Drawing {
  const kind = drawingKindIn(args)
  // A Refusal's first text becomes the error on the card, its second goes into the answer for the
  // model.
  if (!kind) throw new Refusal(translate('没有给出要画的图'), 'give one of svg, mermaid or html.')
  const code = codeText(args[kind]).trim()
  const fault = drawingFault(kind, code)
  if (fault) throw new Refusal(kind === 'svg' ? translate('不是 SVG') : translate('不能有脚本'), `${fault}.`)
  // Zero, negative and unreadable sizes become undefined, which leaves the size to the defaults:
  // "300" gives 300, while -5 and 0.4 both come to 0 and so to undefined.
  const pixels = (value: unknown) => Math.max(0, Math.round(numberOf(value))) || undefined
  return {
    kind,
    code: kind === 'html' ? withPictures(code, context) : code,
    width: pixels(args.width),
    height: pixels(args.height),
    background: oneOf(backgrounds, args.background) ?? 'white',
    theme: oneOf(themeNames, args.theme),
  }
}

/** A model knows pictures by their ids. */
function withPictures(html: string, { index, attachments }: SlidesContext): string {
  // All faults are gathered before refusing: the card names the first, the model gets the whole
  // list and can mend them in one go.
  const errors: string[] = []
  checkHtmlMedia(html, new Place('html', errors, mediaCheck(index, attachments)))
  const [first] = errors
  if (first) throw new Refusal(first, `${errors.join('; ')}.`)
  return rewriteHtmlMedia(html, id => index.find(id)?.ref ?? id)
}

/**
 * Goes by the words of the message alone, so these phrases must keep in step with what the drawing
 * side throws. The first match wins, and other messages get no explanation.
 */
function explain(message: string): string | undefined {
  if (message.includes("couldn't be drawn as a picture")) return translate('画出来的图读不出来，代码可能不完整')
  return /mermaid|parse error|syntax|error at line|diagram type/i.test(message)
    ? translate('Mermaid 代码有误：{0}', message)
    : undefined
}

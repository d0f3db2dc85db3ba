/*
 * Builds two families of tools for a chat turn: one makes decks and figures, the other reads
 * figures and pages of PDFs. `offer` first decides whether its family suits the turn and only then
 * loads the modules behind it. It returns the definitions, the guidance for the model and a `run`
 * bound to the same context that the guidance was written from. A tool that isn't on offer is
 * answered with a failed result, not an exception.
 */
import { translate } from '../../shared/texts/translate'
import type { ToolMeta, ToolResult } from '../../shared/tools/tool'
import type { ToolFamily, ToolRun, Turn } from '../chat'
import { offersFigures, offersSlides, slidesIntentPattern } from './intent'
import { mostListed } from './sent-files'
import type { Slides } from './setup'
import type { SlidesContext } from './tool-context'

/** Decks and figures. `lookSkill` names the turn's skill for copying the look of a reference, if it has one. */
export function slidesTools(slides: Slides, lookSkill: (turn: Turn) => string | undefined): ToolFamily {
  return {
    owns: name => name === 'make_slides' || name === 'draw_figure',
    neededFor: ['slides', 'figures'],
    wish: slidesIntentPattern,
    refuse: refuseSlides,
    async offer(turn) {
      if (!offersFigures(turn)) return null
      const [deck, figure] = await Promise.all([import('./make-slides'), import('./figures/draw-figure')])
      // Figures can be offered without decks. The definition of make_slides, the look of the
      // template and the advice on decks then stay out, and `run` turns a call to make_slides
      // down.
      const withDecks = offersSlides(turn)
      const context = contextOf(slides, turn)
      const [prompts, look] = await Promise.all([
        Promise.all([
          deck.slidesContextPrompt(context, { deckAdvice: withDecks, lookSkill: lookSkill(turn) }),
          deck.changedDeck(context.decks.at(-1), context),
        ]),
        withDecks ? deck.templateLook(context) : undefined,
      ])
      // Templates known when the offer is made. One that joins the media during a later call is
      // new to the model, so its pages are told with the result of that call, and only once.
      const told = new Set(context.templates.map(({ id }) => id))
      const prompt = prompts.filter(Boolean).join('\n\n')
      return {
        tools: [...(withDecks ? [deck.makeSlidesToolDef] : []), figure.drawFigureToolDef],
        namesMedia: true,
        guidance: { slides: prompt },
        look,
        arrival: `The ${withDecks ? 'make_slides' : 'draw_figure'} tool is ready.\n\n${prompt}`.trim(),
        async run(call: ToolRun) {
          if (call.name === 'draw_figure') return figure.runDrawFigure(call, context)
          if (!withDecks) return refuseSlides(call.name)
          const result = await deck.runMakeSlides(call, context)
          const news = context.templates.filter(({ id }) => !told.has(id))
          // Marked before the next await, so that another call running meanwhile doesn't tell the
          // same templates again.
          for (const { id } of news) told.add(id)
          // The spread reads the `templates` getter once, and `news` then replaces what it gave.
          const pages = await deck.templateSection({ ...context, templates: news }, true)
          return { ...result, text: [result.text, pages].filter(Boolean).join('\n\n') }
        },
      }
    },
  }
}

/** The figures and pages of PDFs that the user sent. */
export function pdfTools(slides: Slides): ToolFamily {
  return {
    owns: name => name === 'pdf_figures' || name === 'pdf_page',
    neededFor: ['slides'],
    refuse(name) {
      const op = name === 'pdf_figures' ? 'figures' : 'page'
      return notOffered(name, { kind: 'pdf', op, error: translate('现在用不了读 PDF 图片的工具') })
    },
    async offer(turn) {
      const context = contextOf(slides, turn)
      // Small models that are only asked about a PDF's text get lost among these.
      if (context.pdfs.length === 0 || (turn.isOllama && !offersSlides(turn))) return null
      const pdf = await import('./figures/pdf-tools')
      const list = pdf.pdfListPrompt(context.pdfs)
      return {
        tools: pdf.pdfToolDefs,
        guidance: { pdfs: list },
        arrival: list,
        run: call => pdf.runPdfTool(call, context),
      }
    },
  }
}

function refuseSlides(name: string): ToolResult {
  return notOffered(name, { kind: 'slides', error: translate('现在用不了做幻灯片的工具') })
}

function notOffered(name: string, meta: ToolMeta): ToolResult {
  return { ok: false, text: `Error: ${name} is not available in this request.`, meta }
}

export function deckOf({ media }: Turn, id: string) {
  return media.decks.find(deck => deck.id === id)
}

/**
 * The context is made once for an offer, so the calls of a turn share its `readDecks`. `templates`
 * is a getter, because a plain value would miss a template that a call adds. For `look`, the power
 * to see comes before plain vision, and null means neither.
 */
function contextOf(slides: Slides, turn: Turn): SlidesContext {
  const { request, media, signal } = turn
  return {
    ...slides,
    index: media,
    decks: media.decks,
    // A call may bring one along from an open folder.
    get templates() {
      // Each read goes through the media anew and keeps the last `mostListed`, so with more
      // templates than that the earliest drop out.
      const templates = media.items.filter(({ kind }) => kind === 'template')
      return templates.map(({ id, ref, name = '' }) => ({ id, ref, name })).slice(-mostListed)
    },
    pdfs: request.pdfs ?? [],
    signal,
    readDocument: path => turn.readDocumentFile(path),
    readDecks: new Map(),
    look: request.power?.see ? 'full' : request.vision ? 'compact' : null,
  }
}

/*
 * Carries out one call of the tool: it turns the arguments into a checked deck, has it made while
 * the card shows the stages, and answers with a text, a finished card and pictures for the model.
 * Errors are thrown from any step and become a failed result in one place, around the whole run.
 * An edit must pass one more check, on the deck it starts from, before anything is drawn.
 */
import { usualPage } from '../../../shared/slides/elements'
import { pageLike } from '../../../shared/slides/template'
import { translate } from '../../../shared/texts/translate'
import type { ToolResult } from '../../../shared/tools/tool'
import type { SlidesToolMeta } from '../../../shared/tools/tool-cards'
import { Refusal } from '../../../shared/tools/tool-failure'
import { type NormalizedDeck, normalizeDeck } from '../deck/deck'
import { readDeckSpec } from '../deck/deck-file'
import { mediaCheck } from '../deck/deck-media'
import type { Fields } from '../deck/fields'
import { guarded, type SlidesCall, type SlidesContext, shortMessage } from '../tool-context'
import { assertKnown } from './changed-deck'
import { deckAnswer } from './deck-answer'
import { type DeckStage, type MadeDeck, makeDeck, openTemplate } from './made-deck'
import { lookAtDeck } from './self-check'
import { factsOf } from './template-pages'

/**
 * Functions, so that a label is translated when its stage is shown and not when the module loads.
 */
const slidesStageLabel: Record<DeckStage, () => string> = {
  layout: () => translate('排版@@stage'),
  render: () => translate('绘制幻灯片'),
  write: () => translate('写入 PPT 文件'),
}

export function runMakeSlides(call: SlidesCall, context: SlidesContext): Promise<ToolResult> {
  return guarded({ meta: { kind: 'slides' }, signal: context.signal, name: 'slides' }, async () => {
    const normalized = await readDeck(call.args, context)
    // Has to come before `makeDeck`, so that a refused edit costs no drawing and leaves no file.
    if (normalized.edit) await assertKnown(normalized.edit.from, call.step, context)
    const made = await makeDeck(normalized, context, (stage, done, total) =>
      call.show({ ...cardOf(normalized), progress: { stage: slidesStageLabel[stage](), done, total } }),
    )
    return { ok: true, text: deckAnswer(made), meta: finishedCard(made), look: await lookAtDeck(made, context) }
  })
}

async function readDeck(args: Fields, context: SlidesContext): Promise<NormalizedDeck> {
  const { decks, templates, index, attachments } = context
  const media = mediaCheck(index, attachments)
  // The deck reader and the page lookup are handed over as functions, so a stored spec or a
  // template is opened only if these arguments call for it.
  const verdict = await normalizeDeck(args, {
    decks,
    templates,
    media,
    readDeck: ({ spec }) => readDeckSpec(attachments, spec),
    async pageIn(ref) {
      // One that can't be read is refused where the deck is made.
      const template = ref && (await openTemplate(ref, context).catch(() => undefined))
      // Covers both a deck without a template and a template that failed to open.
      if (!template) return usualPage
      // The empty id does no harm, as facts are kept by the file's `ref`. Null facts, from a
      // failure or a timeout, become an empty list of pages.
      const facts = await factsOf({ id: '', ref, name: template.name }, context)
      return { ...pageLike(template.parts.size), pages: facts?.pages ?? [] }
    },
  })
  if (verdict.ok) return verdict
  // The first reason is what the card shows as its error; the longer text holds up to twelve, so
  // that several faults can be mended in one call.
  throw new Refusal(
    verdict.reasons[0] ?? translate('没有可做的幻灯片'),
    `${verdict.reasons.slice(0, 12).join('; ') || 'nothing to make'}. Nothing was made — fix these and call make_slides again.`,
  )
}

function cardOf({ deck, edit }: NormalizedDeck): SlidesToolMeta {
  return {
    kind: 'slides',
    title: deck.title,
    slides: deck.slides.length,
    theme: deck.theme,
    ...(edit && { from: edit.from }),
  }
}

/**
 * Builds on the same card as the progress did, so title, theme and count stay in place. `changed`
 * and `left` are set only where they apply, and of several reasons for a slide only the first is
 * kept, shortened.
 */
function finishedCard(made: MadeDeck): SlidesToolMeta {
  const { id, file, previews, page, spec, warnings, edit } = made
  const left = made.left.map(({ n, at, kept, why }) => ({
    n,
    at,
    ...(kept && { kept }),
    why: shortMessage(why[0] ?? ''),
  }))
  return {
    ...cardOf(made),
    id,
    ...file,
    previews,
    ratio: page.w / page.h,
    spec,
    warnings,
    ...(edit && { changed: edit.changed }),
    ...(left.length > 0 && { left }),
  }
}

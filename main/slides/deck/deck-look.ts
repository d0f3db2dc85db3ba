/*
 * Reads what a call says about the whole deck: title, theme, colours, fonts, logo, footer and
 * template. Problems are pushed onto the caller's `errors` list while the reading goes on, so one
 * call can report several. Logo and backdrop go through the media check that is passed in, and a
 * template name is looked up among the files the user sent.
 */
import { shape } from '../../../shared/basics/shape'
import { isRecord, oneOf } from '../../../shared/basics/values'
import { type DeckSpec, type DeckStyle, slideTransitions, themeNames, titleLooks } from '../../../shared/slides/deck'
import { findSentFile, type SentFile, sentFilesText } from '../sent-files'
import { compact, type Fields, given, present, textField, textOf, withoutStars } from './fields'
import { hexColor } from './paint'
import type { MediaCheck } from './place'

/** What a call says of the deck as a whole. A `template` that is there without a value takes the earlier one away. */
export type DeckLook = Partial<Omit<DeckSpec, 'slides'>>

/** Holds only what was given. */
export function normalizeDeckLook(
  args: Fields,
  templates: readonly SentFile[],
  media: MediaCheck,
  errors: string[],
): DeckLook {
  const look = compact({
    title: textField(args.title, 200),
    theme: oneOf(themeNames, args.theme),
    accent: hexColor(args.accent),
    transition: oneOf(slideTransitions, args.transition),
    logo: args.logo ? media(args.logo, 'logo', 'image', errors) : undefined,
    style: normalizeDeckStyle(args.style, media, errors),
    fixedWords: filled(shape.table(next => textField(next, 120))(args.fixedWords)),
  })
  // `false` becomes the word "none" so that it takes the same way through templateNamed as a
  // written "none".
  const template = args.template === false ? 'none' : textField(args.template, 400)
  // Footer and template are added after compact because the presence of the key carries meaning:
  // "none" gives a `template` key holding undefined, while no template argument gives no key.
  return {
    ...look,
    ...(given(args, 'footer') !== undefined && { footer: withoutStars(textField(args.footer, 120)) }),
    ...(template && { template: templateNamed(template, templates, errors) }),
  }
}

function normalizeDeckStyle(written: unknown, media: MediaCheck, errors: string[]): DeckStyle | undefined {
  if (!isRecord(written)) return undefined
  const colors = (['text', 'muted', 'accent', 'accent2', 'surface', 'line', 'titleColor'] as const).map(name => [
    name,
    hexColor(written[name]),
  ])
  // Both spellings of centre end up as "center", and any other alignment is left undefined.
  const style = compact<DeckStyle>({
    background: hexColor(present(written, 'background', 'bg', 'page')),
    ...Object.fromEntries(colors),
    headFont: textOf(written, 60, 'headFont', 'titleFont'),
    bodyFont: textOf(written, 60, 'bodyFont', 'font'),
    title: oneOf(titleLooks, textOf(written, 20, 'title', 'titleStyle').toLowerCase()),
    titleAlign: oneOf(['center', 'centre'], written.titleAlign) && 'center',
    backdrop: written.backdrop ? media(written.backdrop, 'style backdrop', 'image', errors) : undefined,
  })
  return filled(style)
}

/** Some models give every field, also those that ask for nothing: then not all slides have changed. */
function filled<Given extends object>(given: Given | undefined): Given | undefined {
  return given && Object.keys(given).length > 0 ? given : undefined
}

/** The template's address, or nothing. */
function templateNamed(name: string, templates: readonly SentFile[], errors: string[]): string | undefined {
  // The whole name must match, so a file called "none.pptx" is still looked up.
  if (/^(none|null|no|false)$/i.test(name)) return undefined
  const found = findSentFile(templates, name)
  // The deck keeps the file's ref, not the name that was written.
  if (found) return found.ref
  const sent =
    templates.length > 0 ? sentFilesText(templates) : 'there is none — ask the user for their template as a .pptx file'
  errors.push(`template: "${name}" is not a PowerPoint file the user sent or has in an open folder (${sent})`)
  return undefined
}

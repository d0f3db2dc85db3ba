/*
 * Gathers what the video tools share into one Studio: a new StudioWindow built from the program,
 * the attachments and previews passed through as they are, the platform's hidden pages, and a
 * transcriber of which only transcribeSubtitles is needed.
 */
import type { HiddenPages } from '../../desktop'
import type { Program } from '../shell'
import type { Transcriber } from '../speech'
import { StudioWindow } from './studio-window'

export interface Studio extends Pick<Program, 'attachments' | 'previews'> {
  window: StudioWindow
  /** For the pages of animations. */
  hidden: HiddenPages
  transcriber: Pick<Transcriber, 'transcribeSubtitles'>
}

/** Opens nothing: the window comes with the first job. */
export function setup(
  program: Pick<Program, 'platform' | 'appDir' | 'attachments' | 'previews' | 'onMainWindowClosed'>,
  transcriber: Studio['transcriber'],
): Studio {
  const { attachments, previews, platform } = program
  return { window: new StudioWindow(program), attachments, previews, hidden: platform.hidden, transcriber }
}

import type { HiddenPages } from '../../desktop'
import type { Program } from '../shell'
import { StudioWindow } from './studio-window'

export interface Studio extends Pick<Program, 'attachments' | 'previews'> {
  window: StudioWindow
  /** For the pages of animations. */
  hidden: HiddenPages
}

/** Opens nothing: the window comes with the first job. */
export function setup(
  program: Pick<Program, 'platform' | 'appDir' | 'attachments' | 'previews' | 'onMainWindowClosed'>,
): Studio {
  const { attachments, previews, platform } = program
  return { window: new StudioWindow(program), attachments, previews, hidden: platform.hidden }
}

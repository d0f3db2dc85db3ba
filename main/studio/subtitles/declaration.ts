/*
 * Declares the make_subtitles tool for the model: its name, the description that tells the model
 * when to call it and what to do with the result, and its one argument, src, which is required.
 */
import { functionTool, toolArgument } from '../../../shared/tool-declaration'

const { text } = toolArgument

export const makeSubtitlesDef = functionTool(
  'make_subtitles',
  'Work out what is said in a video (or sound) with speech recognition on this computer, as timed subtitle lines (SRT). The user sees them in a card and can correct the words. To put them on the video, call edit_video with subtitles set to the id this returns (the user may ask for that after correcting them). Check the lines it returns, and fix obvious mishearings by passing corrected lines to edit_video.',
  { src: text('The video or sound id (v1, a1).') },
  ['src'],
)

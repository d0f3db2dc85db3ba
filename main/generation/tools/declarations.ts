/*
 * Builds the declarations through which a chat model learns of generate_image and generate_video.
 * Each joins a list of sentences into one description and adds a schema of arguments, both fitted
 * to the route's model, its limits and the user's settings. Arguments for reference pictures and
 * for making something again are shared by the two. The texts are instructions to the chat model,
 * so a change of wording can change when it calls a tool and what it tells the user.
 */
import type { GenParamKey, VideoSpecParam } from '../../../shared/chat/generation'
import type { MediaRoute } from '../../../shared/media/media-route'
import { pictureRatiosOf } from '../../../shared/media/picture-services'
import { unknownLimits, type VideoSpec } from '../../../shared/media/video-interfaces'
import { usualValue } from '../../../shared/media/video-spec'
import type { MediaDefaults, MediaGenSettings } from '../../../shared/settings/settings'
import type { FunctionTool } from '../../../shared/tools/tool'
import { functionTool, toolArgument } from '../../../shared/tools/tool-declaration'
import { placesOf } from '../orders'
import type { SelfCheck } from './self-check'

const { text, integer, flag, list } = toolArgument

/**
 * Also used by generate-video.ts when it asks for missing settings, so the chat model meets the
 * same names in the description and in that answer.
 */
export const paramNames: Record<GenParamKey, string> = {
  resolution: 'resolution (清晰度)',
  ratio: 'aspect ratio (画面比例)',
  duration: 'duration (时长)',
}

/**
 * The tool modules use one set of terms twice: for the declaration, and spread into what the
 * running call receives. So the limit told to the chat model is the one the call is given.
 */
export interface ToolTerms {
  route: MediaRoute
  /** Most that one call makes. */
  maxCount: number
  /**
   * Null when results are not looked at afterwards. Then the description has no note on it and the
   * redo argument is not declared.
   */
  check: SelfCheck | null
}

export function generateImageToolDef({ route, maxCount, check }: ToolTerms): FunctionTool {
  // The sentences are joined with single spaces, but the note of the self-check follows the last
  // full stop directly, so it has to bring its own space.
  const description = [
    `Make pictures with ${route.model.id} and show them to the user. Use it when they ask for a picture, photo, illustration, poster, logo, wallpaper, avatar or any other image — or to change, restyle or redraw a picture they attached.`,
    'Write the prompt yourself from what they asked for: subject, composition, style, lighting, colours, and any text that should appear in the picture (quoted). The pictures the user attached go to the image model when relevant; they are 图片1, 图片2… in the order attached — refer to them by those names in the prompt.',
    'Each call costs money: call it once per request — and again for every new request, including "try again", "another one" or a change: a picture exists only when this tool returned "Done" in the current turn. For several different pictures, call it once for each in the same step: they are made at the same time.',
    `Never tell the user a picture was made, or that making it failed, without calling this tool in this turn. The pictures are shown to the user automatically — don't paste links or Markdown images.${check?.note() ?? ''}`,
  ]
  // Only the prompt is required. The ratio is limited to what the route's service takes, and
  // runGenerateImage tests it against the same list, since a chat model can answer outside an
  // enum.
  const properties = {
    prompt: text(`What the picture shows, written for the image model. ${concrete}`),
    ratio: {
      ...text(
        'Aspect ratio (width:height). Use what the user asked for; otherwise choose what suits the picture (default 1:1).',
      ),
      enum: pictureRatiosOf(route),
    },
    count: integer(
      `How many pictures to make from this prompt at once, 1–${maxCount}. Default 1; more only when the user asks for several or for options to choose from.`,
    ),
    ...referenceProperties(
      route,
      'Pictures of this conversation to work from, by id from the media list (i3, i5): a sketch or diagram you drew to render as a polished illustration, a picture made earlier to keep its style.',
    ),
    ...redoProperty(check),
  }
  return functionTool('generate_image', description.join(' '), properties, ['prompt'])
}

/**
 * The value of background must be the one the call later runs with: it decides whether this text
 * promises "Started" or "Done", and runGenerateVideo chooses its answer by it. media.ask likewise
 * decides whether the chat model is told to ask first or to use the defaults.
 */
export function generateVideoToolDef(
  { route, maxCount, check }: ToolTerms,
  media: MediaGenSettings,
  background: boolean,
): FunctionTool {
  // A route without a spec falls back to unknownLimits, as runGenerateVideo does too, so the
  // settings declared here are the ones it later looks for.
  const spec = route.spec ?? unknownLimits
  const description = [
    `Make a short video with ${route.model.id} and show it to the user. Use it when they ask for a video (from a description, or from a picture they attached).`,
    'Write the prompt yourself from what they asked for. What the user attached goes to the video model automatically: one picture usually as the first frame, several pictures as references, videos and sounds as references. They are 图片1, 图片2…, 视频1…, 音频1… in the order attached — refer to them by those names in the prompt, e.g. "图片1 里的人随着音频1 的节奏，做视频1 里的舞蹈动作". If the video service turns down a video or sound, tell the user what it said.',
    `Settings: ${settingsLines(spec, media.defaults).join('; ')}.`,
    media.ask
      ? "If the user hasn't said what they want for each of these, first ask them in one short message — list the options and the defaults — and only call this tool once they have answered (or told you to choose: then use the defaults)."
      : 'Use what the user asked for, the defaults otherwise.',
    `Making a video takes a while (often a minute or more) and costs money: call it once per request${maxCount > 1 ? ' (several takes of one idea: set count)' : ''} — and again for every new request, including "try again" or "one more":`,
    background
      ? `a video is made only when this tool returned "Started" or "Done" in the current turn. It returns as soon as the video model has the job: the video is made in the background and shows up in its card by itself, while the user can keep chatting — don't wait for it or check on it.`
      : 'a video exists only when this tool returned "Done" in the current turn.',
    'For several different videos (the shots of a storyboard, different styles), call it once for each in the same step: they are made at the same time.',
    `Never tell the user a video was made, or that making it failed, without calling this tool in this turn. The video is shown to the user automatically — don't paste links.${check?.note() ?? ''}`,
  ]
  const count = integer(
    `How many videos to make from this prompt at once — takes of the same idea to choose from, 1–${maxCount}. Default 1; more only when the user asks for several.`,
  )
  // A count is declared only where more than one video may be made. Each setting of the spec
  // becomes an argument under its own key, and none is required: what is left out is settled, or
  // asked for, when the call runs.
  const properties = {
    prompt: text(
      `What the video shows, written for the video model: subject, action, scene, camera movement, lighting, style. ${concrete}`,
    ),
    ...(maxCount > 1 && { count }),
    ...referenceProperties(
      route,
      'Pictures of this conversation to start from, by id from the media list (i3, i5): a sketch or diagram you drew to make into a finished illustration, a picture made earlier to keep its look.',
    ),
    ...redoProperty(check),
    ...Object.fromEntries(spec.params.map(param => [param.key, paramProperty(spec, param)])),
  }
  return functionTool('generate_video', description.join(' '), properties, ['prompt'])
}

/**
 * Declared below the functions that use it, which works because they are called only after the
 * module has been evaluated.
 */
const concrete = "Concrete and detailed, in the user's language unless the model works better in English."

function referenceProperties(route: MediaRoute, refs: string) {
  const most = placesOf(route).images
  // An unlimited number of places is Infinity and adds no sentence. Otherwise 0 reads "This model
  // takes none." and 4 reads "This model takes up to 4."
  const room = Number.isFinite(most) ? ` This model takes ${most === 0 ? 'none' : `up to ${most}`}.` : ''
  return {
    use_image: flag('Use the pictures the user attached. Default: yes when they attached some.'),
    pictures: list(
      integer(),
      `Which attached pictures to use, by number (图片1 = the first one the user attached), most important first. Default: all of them.${room}`,
    ),
    refs: list(text(), `${refs} Only these are used then, and those named in pictures.`),
  }
}

/**
 * Returns an empty object when nothing may be made again, so that the spread adds no argument and
 * the chat model never learns of it.
 */
function redoProperty(check: SelfCheck | null) {
  const description =
    'true only when this makes again one you just looked at and found clearly wrong (self-check). Leave it out otherwise.'
  return check?.redos ? { redo: { type: 'boolean', description } } : {}
}

function paramProperty({ adaptive }: VideoSpec, { key, options, range, loose }: VideoSpecParam) {
  // Resolution and ratio are closed lists of strings. "adaptive" is added for the ratio alone, and
  // only if the spec allows it.
  if (key !== 'duration')
    return { type: 'string', enum: key === 'ratio' && adaptive ? [...options, 'adaptive'] : options }
  // Seconds are a plain integer whose limits stand in the description: a range of 4 to 12 reads
  // "any whole number 4–12", and without a range the options are listed.
  if (!loose) return integer(`Seconds: ${range ? `any whole number ${range.join('–')}` : options.join(', ')}`)
  return integer(
    `Seconds — whatever length the user asks for (common: ${options.join(', ')}). Tavrin doesn't know this service's limits; if it refuses a length, tell the user what it said.`,
  )
}

/**
 * Gives one line for each setting that can be chosen, such as "resolution (清晰度): 480p / 720p
 * (default 720p)". Values the model fixes share a last line of their own, so the chat model knows
 * them without offering a choice.
 */
function settingsLines(spec: VideoSpec, defaults: MediaDefaults): string[] {
  const fixed = Object.entries(spec.fixed).map(entry => entry.join(' '))
  const lines = spec.params.map(param => `${paramNames[param.key]}: ${choicesOf(spec, param, defaults[param.key])}`)
  return fixed.length > 0 ? [...lines, `fixed by the model: ${fixed.join(', ')}`] : lines
}

function choicesOf(spec: VideoSpec, param: VideoSpecParam, usual: string | undefined): string {
  const options = param.options.join(' / ')
  // Holds the default in words for every setting, not just for the duration. usualValue works it
  // out from the user's default, which may be undefined.
  const length = `(default ${usualValue(spec, param, usual)})`
  if (param.key !== 'duration') return `${options} ${length}`
  if (param.loose)
    return `any length the user asks for, e.g. ${options} s ${length}; don't tell the user a length is impossible — try it`
  // Options 5 and 10 with a range of 4 to 12 and a default of 5 read "5 / 10 s (or any 4–12)
  // (default 5)".
  return `${options} s${param.range ? ` (or any ${param.range.join('–')})` : ''} ${length}`
}

/*
 * Decides whether a chat turn may make pictures and videos, and passes its calls on to the right
 * tool. An offer depends on the turn's permissions, the settings and the media models that can be
 * picked. A call that no offered tool answers ends in a refusal that points to the settings page.
 */
import { anyOf } from '../../shared/basics/any-of'
import { pickMediaModel } from '../../shared/media/media-route'
import { translate } from '../../shared/texts/translate'
import type { ToolResult } from '../../shared/tools/tool'
import { failedCall } from '../../shared/tools/tool-failure'
import { mediaListText, type ToolFamily, type ToolOffer } from '../chat'
import type { Workshop } from './services'

/** Lets a chat model call on the user's picture and video models. */
export function generationTools(workshop: Workshop): ToolFamily {
  return {
    owns: name => name === 'generate_video' || name === 'generate_image',
    refuse,
    async offer(turn) {
      const { settings } = turn
      // Every call costs money, and small models call too readily.
      if (!turn.mayChange || (turn.isLocal && !settings.media.local)) return null
      const video = pickMediaModel(settings, 'video', settings.media.video)
      const image = pickMediaModel(settings, 'image', settings.media.image)
      // Without any model, a question like "draw me a portrait of my cat" still gets an offer with
      // guidance but no tools, so the chat model can say what to set up.
      if (!video && !image) return pictureIntent.test(turn.question) ? withoutModels : null
      // Each tool's module is loaded only once there is a model for it.
      const tools = [
        ...(video ? [(await import('./tools/generate-video')).videoTool(workshop, turn, video)] : []),
        ...(image ? [(await import('./tools/generate-image')).imageTool(workshop, turn, image)] : []),
      ]
      return {
        tools: tools.map(tool => tool.declaration),
        namesMedia: true,
        together: ['generate_video', 'generate_image'],
        guidance: turn.media.usable().length > 0 ? { media: mediaListText(turn.media.items) } : {},
        // The chat model may call a tool it was not offered, say generate_image when only a video
        // model is set up. That is refused by name.
        run: async call =>
          tools.find(tool => tool.declaration.function.name === call.name)?.run(call) ?? refuse(call.name),
      }
    },
  }
}

/** A picture to be made, not one to be looked at. */
const pictureIntent = anyOf(
  /\b(make|do|create|draw|paint|generate|want|need)\b.{0,12}\b(pics?|pictures?|photos?|images?|portraits?)\b (?:of|with)\b/,
  /(画|生成|做)一?[个张幅].{0,12}(图|照片|画)/,
)

const withoutModels: ToolOffer = {
  tools: [],
  run: async ({ name }) => refuse(name),
  // A getter, so the page name is translated when the guidance is read and not when the module
  // loads.
  get guidance() {
    const where = translate('图片与视频')
    return {
      media: `Pictures like photos need a picture model, which the user can set up in Settings → ${where}.`,
    }
  },
}

/**
 * Any name but generate_video is answered as a picture call, which fits because owns accepts just
 * these two names.
 */
function refuse(name: string): ToolResult {
  const [model, error] =
    name === 'generate_video' ? ['video', translate('没有可用的视频模型')] : ['image', translate('没有可用的图片模型')]
  const where = translate('图片与视频') // as the settings call that page
  return failedCall(`Error: no ${model} model can be used here. The user can set one up in Settings → ${where}.`, error)
}

/*
 * Turns an MCP server's answer into a text for the model, a card for the screen and, where the
 * model can see, picture parts. Content items are walked in order: embedded files are first
 * rewritten as pictures or texts, pictures are stored by takePicture, and the rest goes through
 * the texts table. takePicture fills the Pictures object that toolResultOf made; its addresses end
 * on the card, its parts go to the model. Card and model text are cut from the same string, each
 * to its own limit.
 */
import { lookUp } from '../../../shared/basics/look-up'
import { asText, firstCharacters, isRecord } from '../../../shared/basics/values'
import type { ContentPart } from '../../../shared/models/provider-messages'
import type { ToolResult } from '../../../shared/tools/tool'
import type { McpToolMeta } from '../../../shared/tools/tool-cards'
import { extensionOfType, log, sniffMediaExtension, withoutKeys } from '../../shell'
import { decodeTextBytes } from '../../shell/disk/text-encoding'
import type { McpToolResult } from '../client/mcp-client'

export interface ResultContext {
  /** The tool's name for the model. */
  full: string
  card: McpToolMeta
  maxChars: number
  /** Stores a picture and answers its address. */
  save(bytes: Uint8Array, extension: string): Promise<string>
  /** Null when the model can't see. */
  look(address: string): Promise<ContentPart | null>
}

type Item = Record<string, unknown>

interface Pictures {
  /**
   * Each stored picture, even one the model can't see, so this can be longer than parts.
   */
  addresses: string[]
  /** The pictures that the model gets to see. */
  parts: ContentPart[]
}

const longestOnCard = 6000

/** A server's answer as the model reads it and the card shows it. */
export async function toolResultOf(answer: McpToolResult, context: ResultContext): Promise<ToolResult> {
  const { content, structuredContent, isError } = answer
  const pictures: Pictures = { addresses: [], parts: [] }
  const pieces: string[] = []
  const items = content.map(item => (typeof item === 'string' ? { type: 'text', text: item } : item))
  for (const item of items.filter(isRecord).map(unwrapped)) {
    // One picture at a time, because the number in its text is the length of pictures.parts at
    // that moment.
    const piece =
      item.type === 'image' ? await takePicture(item, pictures, context) : lookUp(texts, asText(item.type))?.(item)
    if (piece) pieces.push(piece)
  }
  // Structured content stands in only when the pieces come to nothing but blanks; otherwise it
  // isn't used.
  const said =
    pieces.join('\n\n').trim() || (structuredContent == null ? '' : JSON.stringify(structuredContent, null, 1))
  // Done before the card and the model's text part ways, so that it covers both.
  const whole = isError ? withoutKeys(said) : said
  const meta: McpToolMeta = {
    ...context.card,
    ...(whole && { text: whole.length > longestOnCard ? `${firstCharacters(whole, longestOnCard)}…` : whole }),
    ...(pictures.addresses.length > 0 && { images: pictures.addresses }),
    ...(isError && { isError }),
  }
  const text = shortened(whole || '(the tool returned nothing)', context.maxChars)
  const count = pictures.parts.length
  const caption = `The ${count === 1 ? 'image' : `${count} images`} ${context.full} returned:`
  return {
    ok: !isError,
    text: isError ? `The tool reported an error:\n${text}` : text,
    meta,
    ...(count > 0 && { look: [{ type: 'text', text: caption }, ...pictures.parts] }),
  }
}

/** A picture or a text that comes as an embedded file is shown like any other. */
function unwrapped(item: Item): Item {
  const resource = isRecord(item.resource) ? item.resource : ({} as Item)
  const { blob, mimeType } = resource
  if (item.type !== 'resource' || typeof blob !== 'string') return item
  const kind = asText(mimeType)
  // Must come before the text test: image/svg+xml would match +xml there and be shown as source.
  if (kind.startsWith('image/')) return { type: 'image', data: blob, mimeType }
  const isText = /^text\/|[/+](json|xml|yaml)\b/.test(kind)
  return isText ? { ...item, resource: { ...resource, text: decodeTextBytes(Buffer.from(blob, 'base64')) } } : item
}

const texts: Record<string, (item: Item) => string> = {
  text: ({ text }) => asText(text),
  audio: ({ mimeType }) => `[audio (${asText(mimeType) || 'audio'}), not shown]`,
  resource_link({ name, title, uri, description }) {
    const what = [asText(name) || asText(title), asText(uri)].filter(Boolean).join(' — ')
    return `[resource: ${what}${asText(description) && ` (${asText(description)})`}]`
  },
  resource({ resource }) {
    const { uri, text, mimeType } = isRecord(resource) ? resource : ({} as Item)
    if (typeof text === 'string') return `[resource ${asText(uri)}]\n${text}`
    return `[a binary resource ${asText(uri)} (${asText(mimeType) || 'unknown type'})]`
  },
}

/** What model services take. Other bytes would make them refuse the whole request. */
const visibleKinds: unknown[] = ['png', 'jpg', 'webp', 'gif']

async function takePicture(
  { data, mimeType }: Item,
  pictures: Pictures,
  { save, look }: ResultContext,
): Promise<string> {
  if (typeof data !== 'string') return ''
  const bytes = Buffer.from(data, 'base64')
  const [real, named] = [sniffMediaExtension(bytes), extensionOfType(asText(mimeType))]
  // The bytes outrank the declared type: webp bytes declared as image/png are saved as webp. The
  // declared type counts when sniffing gives no accepted kind, and png is used when neither does.
  const extension = [real, named].find(kind => kind === 'svg' || visibleKinds.includes(kind)) ?? 'png'
  try {
    const address = await save(bytes, extension)
    pictures.addresses.push(address)
    // Judged by the bytes, not by the extension: unrecognised bytes saved as png are stored for
    // the card but don't get as far as look.
    if (!visibleKinds.includes(real)) return `[an image (${asText(mimeType) || 'image'}) of a kind that you can't see]`
    const part = await look(address)
    // push answers the new length, so the first picture is image 1, matching its place after the
    // caption.
    if (part) return `[image ${pictures.parts.push(part)}: shown to you after the results]`
  } catch (error) {
    log('mcp: a picture was not kept:', error)
  }
  return `[an image (${asText(mimeType) || 'image'}); this model can't see images, so it isn't shown]`
}

function shortened(text: string, maxChars: number): string {
  if (text.length <= maxChars) return text
  return `${firstCharacters(text, maxChars)}\n…(truncated: the first ${maxChars} of ${text.length} characters)`
}

/**
 * One message as OpenAI-style services take it. Fields that begin with an underscore are notes to ourselves: they are
 * left out when a request body is written.
 */
export type ProviderMessage = SystemMessage | UserMessage | AssistantMessage | ToolMessage

export interface SystemMessage {
  role: 'system'
  content: string | ContentPart[]
}

export interface UserMessage {
  role: 'user'
  content: string | ContentPart[]
  /** Written by the program: never to be taken for the user's words. */
  _tavrin?: boolean
}

export interface AssistantMessage {
  role: 'assistant'
  /** Null when the model only called tools. */
  content: string | ContentPart[] | null
  tool_calls?: ProviderToolCall[]
  reasoning_content?: string
  /** The same as `reasoning_content`, for services that call it so. */
  reasoning?: string
  /** The answer's blocks or items as a Messages or Responses service sent them. It wants them back unchanged. */
  _blocks?: Record<string, unknown>[]
  /** The service and model that this answer is from, by `thinkerOf`. Nobody else gets its thoughts. */
  _by?: string
  _signed?: SignedThinking
  _unfinished?: UnfinishedAnswer
}

/** An answer that broke off. The main process may still have all its steps, and then puts them in its place. */
export interface UnfinishedAnswer {
  /** Its variant id. */
  id: string
  /** What it says after its last call. */
  said: string
  /** What to tell, by id, of calls that have no result. */
  cutOff: Record<string, string>
  /** What the user has taken back of it. */
  undone: string[]
}

/** What a chat-completions service sent with its calls. It refuses the next step without them; others know no use for them. */
export interface SignedThinking {
  /** Who sent them, in answers of earlier versions, which have no `_by`. */
  by?: string
  /** The message's `reasoning_details`. */
  details: Record<string, unknown>[]
  /** The `extra_content` of calls. */
  extras: { callId: string; content: unknown }[]
  /** The message's `encrypted_content`. */
  sealed?: string
}

export interface ProviderToolCall {
  id: string
  type: 'function'
  function: { name: string; arguments: string }
  /** The service's own tool set that the call belongs to. */
  _toolset?: string
}

export interface ToolMessage {
  role: 'tool'
  tool_call_id: string
  content: string | ContentPart[]
  /** Data URLs of pictures that belong to the result. */
  _images?: string[]
  _toolset?: string
  /** The call failed. Set only with `_toolset`. */
  _error?: boolean
}

/**
 * A piece of a message. Media are attachment addresses when a page sends them; the main process puts `data:` URLs in
 * their place.
 */
export type ContentPart = (
  | { type: 'text'; text: string; cache_control?: { type: 'ephemeral' } }
  | { type: 'image_url'; image_url: { url: string } }
  | { type: 'video_url'; video_url: { url: string } }
  | { type: 'input_audio'; input_audio: { data: string; format: string } }
  | { type: 'file'; file: { filename: string; file_data: string } }
) &
  ContentNotes

export function textPart(text: string): ContentPart {
  return { type: 'text', text }
}

export function isPicturePart(part: ContentPart): boolean {
  return part.type === 'image_url'
}

interface ContentNotes {
  /** The file's name, to tell a model that can't read it what was there. */
  _name?: string
  /** The address of the stored file whose data this holds. */
  _file?: string
  /** Shrink the picture to this longest side, in pixels. */
  _thumb?: number
  /** A long picture is sent in so many pieces: a service would make it so small that nobody could read it. */
  _pieces?: number
  /** Added by the program: never to be taken for what the user said or sent. */
  _tavrin?: boolean
  /** Not sent; records which stored video the text and stills before it describe. */
  _ref?: boolean
  /** A screenshot of computer use; old ones are thinned out. */
  _screen?: boolean
  /** Shown to check a slide deck. A deck is made over and over until it is right; only its newest pictures stay. */
  _deck?: boolean
}

/*
 * Builds the system message as an ordered list of texts from the settings, the conversation, the
 * model id and the flags of the turn. `systemSections` decides what goes in: a condition that
 * fails yields false, undefined or an empty string, and `sections` drops it, so the list holds no
 * empty text. The web and folder sections have a wording for both on and off, so the model can
 * point the user to the switch. The helpers keep no state, and some are exported for use on their
 * own.
 */
import { dayKey } from '../../../shared/basics/format'
import type { Conversation } from '../../../shared/chat/conversation'
import { isMediaModel } from '../../../shared/models/model-kinds'
import type { Settings } from '../../../shared/settings/settings'
import { localeTag, translate } from '../../../shared/texts/translate'
import { allowedOf } from '../conversations/choices'
import type { TurnFlags } from './turn-flags'
import { workspacePrompt } from './workspace-prompt'

export interface PromptContext {
  settings: Settings
  conversation: Conversation
  modelId: string
  /** The operating system as Node names it. */
  platform: string
  flags: TurnFlags
}

/** The fixed sections of the system message. A model that makes media gets only what the conversation itself says. */
export function systemSections({ settings, conversation, modelId, platform, flags }: PromptContext): string[] {
  const own = conversation.systemPrompt?.trim()
  // Returns before folders, memory and web are looked at. A missing or blank conversation prompt
  // gives an empty list here.
  if (isMediaModel(modelId)) return sections(own)
  const folders = allowedOf(conversation.folders, { settings })
  // The incognito section needs `noMemory` and the "Memory was off" section needs it unset, so the
  // two can't appear together. With memory disabled in the settings neither does.
  const hasMemory = settings.memory.enabled && !conversation.noMemory
  return sections(
    identityPrompt(modelId),
    settings.systemPrompt.trim(),
    projectPrompt(settings, conversation),
    own,
    conversation.noMemory &&
      settings.memory.enabled &&
      'This is an incognito chat: you see nothing of earlier chats or of what is remembered, and other chats get nothing from it. It stays in the list of chats until the user deletes it.',
    hasMemory &&
      conversation.memoryWasOff &&
      'Memory was off during a part of this chat: keep nothing in it but what the user says, or wants remembered, in their last message.',
    'Format answers with Markdown when helpful. Write math with $...$ (inline) and $$...$$ (display).',
    flags.web ? webPrompt(flags) : noWebPrompt(),
    folders.length > 0
      ? workspacePrompt(folders, settings.workspace, platform)
      : "The folder button under the input box lets you find and change the user's files.",
  )
}

function sections(...texts: (string | false | undefined)[]): string[] {
  // Order is kept. A text of spaces alone would pass the test, which is why user-written prompts
  // are trimmed before they get here.
  return texts.filter((text): text is string => Boolean(text))
}

/** Models take themselves for the app, or for one they learned to imitate, unless they are told who they are. */
function identityPrompt(modelId: string): string {
  // Empty for an id that ends in a slash; the sentence that names the model is then left out.
  const name = shortModelName(modelId)
  return sections(
    'You are an AI model that the user talks to through Tavrin, a desktop chat app. "Tavrin" is the name of the app — not your name, and not a model.',
    name && `The model answering now is "${name}".`,
    "When asked who you are or which model you are, answer as that model (and who made it, if you know). Don't call yourself Tavrin, and don't say you are Claude or made by Anthropic unless that is really what you are.",
  ).join(' ')
}

/** Keeps the model from speaking for those that answered before it. */
export function otherModelsNote(names: string[]): string {
  // A run of quotes and white space becomes one space, so a name can neither close its quotation
  // marks nor start a new line: `a" b` is told as "a b". The cut to 80 comes after that.
  const quoted = names.map(name => `"${name.replace(/[\s"]+/g, ' ').slice(0, 80)}"`).join(', ')
  const who = names.length > 1 ? `other models (${quoted})` : `another model (${quoted})`
  return `Some earlier replies in this conversation were written by ${who}, before the user switched to you. They are not yours: what they said about which model they are, who made them or what they know was true of that model, not of you. Answer as yourself.`
}

/** A model's id without the maker's name that some services put in front. */
export function shortModelName(modelId: string): string {
  // "maker/model" gives "model"; an id without a slash comes back whole, apart from trimming.
  return modelId.split('/').at(-1)?.trim() ?? ''
}

export function projectPrompt({ projects }: Settings, { projectId }: Conversation): string {
  const project = projects.find(({ id }) => id === projectId)
  // An id that matches no project gives an empty string, which `sections` then drops.
  if (!project) return ''
  const instructions = project.instructions.trim()
  const note = `This chat belongs to the user's project "${project.name}".`
  return instructions ? `${note} Project instructions from the user:\n${instructions}` : note
}

/**
 * The quoted words become the title of a Markdown link, which double quotes delimit; one inside
 * would end the title early. Used only when the app's own web tools serve a model that isn't
 * `local`.
 */
const citationRule =
  'Cite what you take from a page or a search result right after the claim, as a numbered Markdown link whose title quotes the words on the page that back it, like this: … the claim [1](https://example.com/page "exact words from the page"). Number sources in the order you first cite them and reuse a source\'s number; quote word for word, in the page\'s own language, at most about 20 words, with no double quotes inside.'

function webPrompt({ serverWeb, local }: TurnFlags): string {
  const today = `Today is ${todayLabel()}.`
  const when = 'Search when the question needs recent or verifiable information'
  // The tools go by other names here: `web_fetch`, not `fetch_url`. No citation rule is added, and
  // `local` makes no difference.
  if (serverWeb) {
    return `You can search the web and read pages with the web_search and web_fetch tools. ${today} ${when}, and read the pages that matter when the results are not enough. What you cite from them is shown to the user as numbered links. Reply in the language of the user.`
  }
  // Small models get the quoting wrong.
  const cite = local ? 'Cite sources inline as Markdown links [title](url).' : citationRule
  return `You can call the web_search and fetch_url tools. ${today} ${when}, read pages when snippets are not enough. ${cite} Reply in the language of the user.`
}

function noWebPrompt(): string {
  // The label goes through `translate`, so the model names the switch in the language of the
  // interface, though the prompt is English.
  return `Web search is off: the user can turn it on with "${translate('联网')}" under the input box.`
}

function todayLabel(now = new Date()): string {
  // The default for `now` is evaluated at each call, so the date is that of the moment the prompt
  // is built.
  return translate('{0}（{1}）', dayKey(now.getTime()), now.toLocaleDateString(localeTag(), { weekday: 'long' }))
}

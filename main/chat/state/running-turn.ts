import type { Page } from '../../../desktop'
import type { ChatRequest } from '../../../shared/chat/chat'
import { attachmentsIn, attachmentsOnCard } from '../../../shared/chat/stored-files'
import type { AgentEvent, SteerMessage, TurnEvent } from '../../../shared/chat/turn-events'
import type { VideoFacts } from '../../../shared/media/media-item'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ThinkingFields } from '../../../shared/models/effort'
import { isLocalServer, ollamaOrigin } from '../../../shared/models/endpoints'
import { isMediaModel } from '../../../shared/models/model-kinds'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import type { ApiFormat } from '../../../shared/models/providers'
import type { Settings } from '../../../shared/settings/settings'
import type { PlanStep, ToolDeclaration } from '../../../shared/tools/tool'
import { toolName } from '../../../shared/tools/tool-declaration'
import { isComputerTool, type OwnStep, type ToolName, toolFacts } from '../../../shared/tools/tool-facts'
import { apiStyleOf, hostModelKey, lastTyped, taskWords } from '../../models'
import { type MediaCount, samePath } from '../../shell'
import type { Engine, TurnMedia } from '../engine'
import { wrapSteerMessage } from '../requests/steering'
import type { ToolFamily, ToolOffer } from '../tool-family'
import type { AgentSteps, NestedTurn, OwnCard, ReadingSizes, SharedResource, SubRun, TokenLedger, Turn } from '../turn'
import { openOwnCard } from './call-cards'
import { Dialogue } from './dialogue'
import { RepeatGuard } from './repeat-guard'
import type { TurnStart } from './turn-course'
import { limitsOf, type TurnLimits } from './turn-limits'

const clicks = (tool: string) => tool === ('browser' satisfies ToolName) || isComputerTool(tool)

/**
 * Where a turn stands: setting it up fills this in, and every step changes it. Tools see it as a `Turn`. What only one
 * file has to remember stands there: see `perTurn`.
 */
export class RunningTurn implements Turn {
  readonly request: ChatRequest
  readonly signal: AbortSignal
  readonly page: Page
  readonly loading: TurnStart['loading']
  readonly sub: SubRun | null
  readonly convId: string
  readonly question: string
  readonly words: string
  /** The model makes pictures, videos or sound: it gets no tools, and nothing that only makes sense in a chat. */
  readonly isMedia: boolean
  readonly isLocal: boolean
  readonly isOllama: boolean
  /** The address of its server. */
  readonly ollamaOrigin: string | null
  readonly account: Turn['account']

  // What the model is sent
  readonly dialogue: Dialogue
  think: ThinkingFields | undefined
  style: ApiFormat
  tools: ToolDeclaration[] = []
  /** What each family brought to this turn. */
  readonly offers = new Map<ToolFamily, ToolOffer>()
  readonly needs: Set<string>
  /** Context that Ollama is asked for, in tokens. */
  ollamaContext: number | undefined

  // What it may do
  /** The folders with which it began. */
  opened: string[] = []
  limits: TurnLimits
  private readonly ownLedger: TokenLedger
  readonly media: SubRun['index']
  readonly answerMedia: TurnMedia
  toolsOn = false
  /** No more tools: the model has to make do with what it has. */
  answerNow = false
  /** The tool that the next request makes the model call. */
  forcedTool: ToolName | undefined

  // What has happened
  step = 0
  /** How often the task was taken up again after the program had ended. */
  resumed = 0
  plan: PlanStep[] = []
  /** Something came back in this turn. From then on the service is known to take what it is sent. */
  hadOutput = false
  readonly calledTools = new Set<string>()
  /** By its own calls. */
  readonly ordered: MediaCount = { videos: 0, pictures: 0 }
  readonly repeats: RepeatGuard
  /** The families of which a call has failed in this step. */
  readonly failedOffers = new Set<ToolOffer>()
  /** A call of this step that was to do more than look has failed. */
  workFailed = false
  /** The user has said no to a call of this step. */
  wasDenied = false
  /** By the user, while the model was writing the calls of this step. */
  saidMeanwhile: readonly SteerMessage[] = []
  /** There are words of the answer that the user can read. Those before a call only announce it. */
  hasSpoken = false
  /** What came in this step beside nothing but an update of the plan: with the last tick, mostly the whole answer. */
  saidWithPlan = ''
  /** The next words of the answer begin a new paragraph. */
  separateNext = false
  /** The answer that was sent back last. */
  sentBack = ''
  /** Why documents couldn't be read. The next turn tries them again. */
  private readonly unreadable = new Map<string, unknown>()

  /** Failed tries of the current request. */
  retries = 0
  /** The service wants to know the tools of earlier calls even when the model may call none any more. */
  toolsDemanded = false

  constructor(
    readonly engine: Engine,
    private readonly start: TurnStart,
  ) {
    const { request, signal, page, loading = null, sub = null } = start
    const { baseURL, preset, model } = request
    this.request = request
    this.signal = signal
    this.page = page
    this.loading = loading
    this.sub = sub
    this.convId = request.convId ?? request.requestId
    this.question = taskWords(request.messages, words => engine.families.some(({ wish }) => wish?.test(words)))
    this.words = lastTyped(request.messages)
    this.needs = new Set(request.needs)
    // A model of any name makes videos once the user has given it an interface for that.
    this.isMedia = isMediaModel(model) || request.gen !== undefined
    this.isLocal = isLocalServer(baseURL, preset)
    this.ollamaOrigin = ollamaOrigin(baseURL, preset)
    this.isOllama = this.ollamaOrigin !== null
    this.account = { taskId: sub?.taskId ?? request.requestId, feature: sub ? 'agents' : 'chat' }
    this.dialogue = new Dialogue(request.messages)
    this.style = apiStyleOf(this.settings.providers, request)
    this.ownLedger = engine.notes.ledgerOf(request)
    this.media = sub?.index ?? engine.lists.open(request)
    this.answerMedia = engine.openMedia(signal, baseURL)
    this.repeats = new RepeatGuard(this.isOllama ? 1 : 2)
    this.limits = this.measureLimits()
  }

  get settings(): Settings {
    return this.engine.program.settings.current
  }

  /** A turn may take hours: a folder that the user no longer allows, or has unticked, is closed at once. */
  get roots(): string[] {
    const { request, settings, engine, convId } = this
    const isAllowed = (root: string) => settings.workspace.folders.some(folder => samePath(folder, root))
    // An agent's worktree and memory have never been in the settings.
    return this.opened.filter(
      root => !request.folders.includes(root) || (isAllowed(root) && !engine.turns.isUnticked(convId, root)),
    )
  }

  get messages(): ProviderMessage[] {
    return this.dialogue.messages
  }

  get ledger(): TokenLedger {
    return this.sub?.agent.ledger ?? this.ownLedger
  }

  /**
   * The user has said something that the model hasn't read. What it asked for before that may no longer be wanted. But a
   * whole text isn't thrown away, and written once more, for what they said while it was being written.
   */
  isOvertaken(tool = ''): boolean {
    const unread = this.engine.steering.waiting(this.request.requestId)
    return unread.some(message => !(toolFacts(tool)?.writes && this.saidMeanwhile.includes(message)))
  }

  get reading(): ReadingSizes {
    return this.limits.reading
  }

  get mayChange(): boolean {
    return !this.sub?.def.readOnly
  }

  /** To be called again when the folders or the local context are known, or an errand on a website or the computer has begun. */
  measureLimits(): TurnLimits {
    this.limits = limitsOf(this.request, {
      isWork: this.opened.length > 0 || [...this.calledTools].some(clicks),
      budget: this.settings.agent.budget,
      isLocal: this.isLocal || this.isOllama,
      ollamaContext: this.ollamaContext,
    })
    return this.limits
  }

  emit(event: TurnEvent): void {
    if (event.type === 'gen_job' && event.job.src) this.noteFiles(event.job)
    if (event.type === 'gen_start') this.ordered[event.kind === 'image' ? 'pictures' : 'videos'] += event.count
    this.start.emit(event)
  }

  /** The attachments that a card refers to go with the conversation. What the user sent stays with its message. */
  noteFiles(card: object): void {
    const { convId } = this.request
    const sent = this.media.items.flatMap(({ from, ref }) => (from === 'user' ? attachmentsIn(ref) : []))
    const made = attachmentsOnCard(card).filter(name => !sent.includes(name))
    if (convId) this.engine.program.madeFiles.note(convId, made)
  }

  stop(): void {
    this.start.stop()
  }

  claimResource(resource: SharedResource): string | null {
    return this.engine.turns.claim(this, resource)
  }

  notice(message: string, marks: { cut?: true; unmet?: true } = {}): void {
    this.emit({ type: 'notice', message, ...marks })
  }

  /** A tool has changed something: the same calls may bring something new, also to the turn that this one works for. */
  noteChange(): void {
    this.repeats.forget()
    this.start.changed?.()
  }

  /** The user has said this into the running turn. */
  hearUser(said: readonly SteerMessage[]): void {
    for (const { id, text } of said) {
      this.dialogue.addNote(wrapSteerMessage(text))
      this.emit({ type: 'steer', id, text })
      this.separateNext = false
    }
    if (said.length > 0) this.engine.program.mediaOrders.forget(this.convId)
  }

  /** Has the model go on from its last answer. What the user keeps of it stands in a paragraph of its own. */
  sendBack(note: string, stays = true): void {
    this.separateNext = stays && this.dialogue.answer.trim() !== ''
    this.sentBack = this.dialogue.answer.trim() || this.sentBack
    this.dialogue.keepAnswer()
    this.dialogue.addNote(ownNote(note))
  }

  /** There is another round for what the program has to say about an answer. */
  get mayGoOn(): boolean {
    return this.toolsOn && !this.answerNow && this.step < this.limits.steps - 1 && !this.signal.aborted
  }

  addTools(tools: ToolDeclaration[]): void {
    const names = tools.map(toolName)
    this.tools = [...this.tools.filter(tool => !names.includes(toolName(tool))), ...tools]
  }

  addGuidance(text: string): void {
    this.dialogue.addSystemText(text)
  }

  openCard(name: OwnStep, args: Record<string, unknown>, among?: AgentSteps): OwnCard {
    if (!among) return openOwnCard(this, name, args)
    const { engine, step, convId, sub } = this
    const { requestId, ...steps } = among
    const request = { ...this.request, requestId }
    const noteFiles = (card: object) => this.noteFiles(card)
    return openOwnCard({ engine, step, convId, sub, request, noteFiles, ...steps }, name, args)
  }

  readDocument(name: string, bytes: Uint8Array): Promise<string> {
    return this.engine.pageWork.readDocument(this.page, name, bytes)
  }

  readDocumentFile(path: string): Promise<string> {
    return this.engine.pageWork.readDocumentFile(this.page, path, this.unreadable)
  }

  videoFacts(src: string): Promise<VideoFacts | null> {
    return this.engine.pageWork.videoFacts(this.page, src)
  }

  runNested(nested: NestedTurn): Promise<void> {
    return this.engine.runTurn({
      ...nested,
      page: this.page,
      changed: () => this.noteChange(),
      emit: event => {
        this.countCall(event)
        nested.emit(event)
      },
      stop: () => {
        nested.stop()
        this.stop()
      },
    })
  }

  /** Also the calls of the agents that an agent has started. */
  private countCall(event: AgentEvent['event']): void {
    if (event.type === 'tool_start') this.calledTools.add(event.name)
    if (event.type === 'agent') this.countCall(event.event)
  }
}

/** Whose thoughts a turn's answers hold. In another format, even the same model can't read its own blocks. */
export function thinkerOf({ request, style }: RunningTurn): string {
  const key = hostModelKey(request.baseURL, request.model)
  return style === 'openai' ? key : `${key}|${style}`
}

/** For what a single file has to remember of each turn. */
export function perTurn<Notes extends object>(begin: (turn: RunningTurn) => Notes): (turn: RunningTurn) => Notes {
  const all = new WeakMap<RunningTurn, Notes>()
  return turn => {
    const notes = all.get(turn) ?? begin(turn)
    all.set(turn, notes)
    return notes
  }
}

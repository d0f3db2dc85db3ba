/*
 * Builds the chat engine and connects the page's chat requests to it. Its parts share one engine
 * object and reach one another through callbacks, so that a part can use another that is made
 * after it. Requests about turns go to the running requests, the steering queue, the approvals,
 * the page work and the checkpoints. Those for model services go to a module that is imported when
 * one is asked for, just as the code that runs a turn is loaded only when a turn starts.
 */
import { chatNews, chatRequests } from '../../shared/channels/chat'
import { isNarrower } from '../../shared/tools/leave'
import { answerRequests, MediaSink, type Program, tellPage } from '../shell'
import type { IdleEngine, TurnAreas } from './engine'
import { Approvals, type TaskConsents } from './requests/approvals'
import { ChatRequests, type RequestWatcher } from './requests/chat-requests'
import { ConversationTurns } from './requests/conversation-turns'
import { LiveReplies } from './requests/live-replies'
import { PageWork } from './requests/page-work'
import { SteerQueue } from './requests/steering'
import { UndoneWork } from './requests/undone-work'
import { ChatLists } from './state/chat-lists'

/** What other areas bring to the chat engine. */
export interface ChatAreas extends Pick<IdleEngine, 'notes' | 'local' | 'keepPage'> {
  forTurns(): Promise<TurnAreas>
  watchers: readonly RequestWatcher[]
  tasks: TaskConsents
}

export function setup(program: Program, { forTurns, watchers, tasks, ...areas }: ChatAreas): void {
  let turnAreas: Promise<TurnAreas> | undefined
  const replies = new LiveReplies()
  // The callbacks in here name `requests`, which is declared further down and itself needs the
  // engine. That works as long as none of them is called while the engine is being put together:
  // before that declaration has run, reading `requests` throws.
  const engine: IdleEngine = {
    ...areas,
    program,
    approvals: new Approvals(tasks, (convId, answer) => requests.tellAsked(convId, answer)),
    replies,
    pageWork: new PageWork(page => replies.receiver(page)),
    steering: new SteerQueue(),
    turns: new ConversationTurns(convId => requests.tellQuiet(convId)),
    undone: new UndoneWork(),
    lists: new ChatLists(),
    openMedia: (signal, service) => new MediaSink(program, signal, service),
    async runTurn(start) {
      // The promise is kept, not its result, so two turns that start at the same moment still
      // share one call of `forTurns`.
      const [{ runTurn }, areas] = await Promise.all([import('./steps/steps'), (turnAreas ??= forTurns())])
      // The areas for turns are spread last: under a name that both have, theirs wins over the
      // engine's.
      await runTurn({ ...engine, ...areas }, start)
    },
  }
  const requests = new ChatRequests(engine, watchers)
  // Gets the new settings first and the old ones second. Leave that was given for work ends only
  // when the mode becomes narrower; any other change of settings leaves it as it is.
  program.settings.onChange(({ workspace: { mode } }, { workspace: before }) => {
    if (isNarrower(mode, before.mode)) engine.approvals.endLeaveForWork()
  })
  // Nothing else removes a chat's lists, so without this they would stay in memory until the
  // program ends.
  program.conversations.onDelete(id => engine.lists.forget(id))
  // Both are functions, so that whoever asks gets the numbers of that moment and not those of the
  // start.
  program.work.add({ running: () => requests.count, waiting: () => engine.approvals.turnsThatWait })
  answerChatRequests(program, engine, requests)
  answerServiceRequests(engine)
}

/** All that the page asks of model services outside of turns. */
function answerServiceRequests(engine: IdleEngine): void {
  const { channels, net } = engine.program.platform
  const models = () => import('./requests/service-requests')
  answerRequests(
    channels,
    { chatComplete, listModels, firstAnswer, probe },
    {
      chatComplete: async (_, request) => (await models()).completeOnce(request, engine),
      listModels: async (_, service) =>
        (await models()).listProviderModels(service, { fetch: net.fetch, local: engine.local }),
      firstAnswer: async (_, provider, ids) => (await models()).findFirstAnswer(provider, ids, engine.program),
      probe: async (page, provider, modelId, token) =>
        (await models()).probeProvider(provider, modelId, engine.program, (key, state) => {
          // The token goes back with each piece of progress, so the page can tell which probe it
          // belongs to. Without one, the page gets only the final result.
          if (token) tellPage(page, chatNews.onProbeProgress, { token, key, state })
        }),
    },
  )
}

/** All requests of the page that have to do with running turns. */
const { chatComplete, listModels, firstAnswer, probeProvider: probe, ...turnRequests } = chatRequests

function answerChatRequests({ platform, checkpoints }: Program, engine: IdleEngine, requests: ChatRequests): void {
  const { replies, steering, approvals, pageWork } = engine
  answerRequests(platform.channels, turnRequests, {
    chatStart: (page, request) => {
      requests.start(page, request)
      return true
    },
    chatAbort: (_, requestId) => {
      requests.abort(requestId)
      return true
    },
    // The window is set first, so that events meant for a page that has gone find this one. No
    // step here awaits anything, so no event can come between that and the copy of the logs.
    // Messages not yet read go along, also those left over from a turn that has ended.
    chatLive: page => {
      replies.window = page
      pageWork.handOver(page)
      return replies.list().map(reply => ({ ...reply, unread: [...steering.waiting(reply.requestId)] }))
    },
    // False when the request has no open list, as after its end: the message was then not queued.
    chatSteer: (_, requestId, id, text) => steering.push(requestId, { id, text }),
    chatUnsteer: (_, requestId, id) => steering.remove(requestId, id),
    chatUndone: (_, convId, lines) => {
      engine.undone.note(convId, lines)
      return true
    },
    chatFolders: (_, convId, folders) => {
      engine.turns.tickFolders(convId, folders)
      return true
    },
    approveTool: (_, requestId, callId, decision, extra) => approvals.answer(requestId, callId, decision, extra),
    openQuestions: (_, convId) => approvals.openIn(convId),
    // When `text` is no string, `error` becomes the message with which the waiting `readDocument`
    // fails.
    extractResult: (_, id, text, error) => pageWork.answer(id, text, error),
    factsResult: (_, id, facts) => {
      pageWork.answer(id, facts)
      return true
    },
    // Tasks whose request is still running are left out, since they need no resuming. Unread
    // messages are joined to one text with a blank line between them: "a" and "b" come as "a", an
    // empty line, "b".
    tasksResumable: () =>
      checkpoints
        .list()
        .filter(({ requestId }) => !requests.isRunning(requestId))
        .map(({ requestId, target, step, updatedAt, left, resumed = 0, ask, said, unread }) => ({
          requestId,
          target,
          step,
          updatedAt,
          ...(left && { left }),
          resumed,
          ask,
          ...(said && { said }),
          ...(unread && { unread: unread.map(({ text }) => text).join('\n\n') }),
        })),
    // Also when a turn has ended: its page has then written the answer. Killed before, the program goes on from here.
    tasksForget: (_, requestId) => {
      checkpoints.drop(requestId)
      return true
    },
    tasksSetAside: (_, requestId) => {
      // Loaded and set aside before the drop, which also runs when there was nothing to load.
      const checkpoint = checkpoints.load(requestId)
      if (checkpoint) checkpoints.setAside(checkpoint)
      checkpoints.drop(requestId)
      return true
    },
    tasksTaken: (_, requestId) => {
      checkpoints.taken(requestId)
      return true
    },
  })
}

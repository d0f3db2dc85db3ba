import type { AgentKind } from '../../../shared/agents'
import type { AgentEvent, TurnEvent } from '../../../shared/chat/turn-events'
import { ownNote } from '../../../shared/model-texts/own-notes'
import type { ProviderMessage } from '../../../shared/models/provider-messages'
import { translate } from '../../../shared/texts/translate'
import type { Turn } from '../../chat'
import type { SavedAgentRun } from '../../shell'
import { type AgentRunStore, log } from '../../shell'
import type { Stopper } from '../../workspace'
import type { AgentRegistry } from '../registry/agent-registry'
import { type AgentRun, isThrough, type PassedMail, reportsOf } from '../registry/agent-run'
import { Round, ranOut } from '../registry/round'
import { asData, sanitizeAgentReport } from '../words/as-data'
import { caveatsOf, type News, paragraphs, type RoundEnd, resultNews, teammateNews } from '../words/round-end'
import { continuedWith, withSystemOf } from './agent-messages'
import { type AgentMakeup, runAgentTurn, stopWith } from './agent-turn'
import { ReplyCollector } from './reply-collector'

/** The call that started an agent. Its card shows every round, also when that turn has long ended. */
interface Origin {
  turn: Turn
  callId: string
  /** The card says how the agent stands, also after the call. */
  updateCard(run: AgentRun): void
  registry: AgentRegistry
  savedRuns: AgentRunStore
}

/** The life of a sub-agent, fork or teammate: round after round, each a turn of its own behind the gate. */
export class SubAgent {
  readonly run: AgentRun
  /** Takes the end of the round while the caller waits for it. */
  private waiter: ((end: RoundEnd) => void) | null = null

  constructor(
    private readonly origin: Origin,
    private readonly makeup: AgentMakeup,
  ) {
    this.run = makeup.run
    this.run.resume = (mail, replyTo) => this.resume(mail, replyTo)
    this.run.retire = by => this.retire(by)
    this.run.save = () => this.save()
  }

  /** Its end will come as a note. */
  start(messages: ProviderMessage[]): void {
    this.run.history = messages
    void this.work(messages)
  }

  /** Stops with the caller's turn. Null when the user lets the caller go on without it. */
  startAndWait(messages: ProviderMessage[]): Promise<RoundEnd | null> {
    const { run, origin } = this
    const unlink = stopWith(origin.turn.signal, run)
    return new Promise(resolve => {
      const release = (end: RoundEnd | null) => {
        unlink()
        this.waiter = null
        delete run.detach
        resolve(end)
      }
      this.waiter = release
      run.detach = () => {
        run.background = true
        this.announce()
        release(null)
      }
      this.start(messages)
    })
  }

  private resume({ text, from, turn }: PassedMail, replyTo: string): boolean {
    const { run } = this
    if (!run.history || isThrough(run)) return false
    Object.assign(run, { background: true, replyTo })
    const message = paragraphs(`[Message from ${from}]: ${text}`, turn && this.takeOver(turn))
    this.goOn(continuedWith(run.history, message), text, from)
    return true
  }

  /** What the chat has by now is the agent's, too. Answers what it has to know of that. */
  private takeOver(turn: Turn): string | false {
    const { place } = this.makeup
    const known = place.folders
    place.waker = turn
    const opened = place.folders.filter(folder => !known.includes(folder))
    return opened.length > 0 && ownNote(`[Tavrin: you can now work in these folders, too: ${opened.join('; ')}.]`)
  }

  private retire(by: Stopper): void {
    const { run } = this
    run.round.end(by)
    if (run.teammate && run.status !== 'stopped') Object.assign(run, { status: 'stopped', endedAt: Date.now() })
    this.save(true)
    this.announce()
  }

  private goOn(messages: ProviderMessage[], text: string, from: string): void {
    const { run } = this
    run.round = new Round(run.round.number + 1)
    Object.assign(run, { status: 'queued', endedAt: undefined, earlier: reportsOf(run), report: '', caveats: '' })
    this.show({ type: 'resumed', rid: this.requestId, text, from })
    this.announce()
    this.start(messages)
    this.save() // after a crash, its last report must not pass for what it was to do now
  }

  private async work(messages: ProviderMessage[]): Promise<void> {
    const { run } = this
    const reply = await this.takeTurn(messages)
    const { plan } = run.round
    if (plan && run.history && !run.round.reason) return this.carryOut(plan, run.history)
    // It counts as at work until its worktree is settled: a further round must not begin in one that is being removed.
    const { partial } = run
    const end = this.finish(reply, await this.settleWorktree(reply.text))
    if (this.waiter) this.waiter(end)
    else {
      if (run.partial !== partial) this.origin.updateCard(run)
      const isNews = end.reason !== 'model' && end.reason !== 'program'
      if (isNews) this.tell(run.teammate ? teammateNews(end) : resultNews(end))
    }
    this.readLateMail()
  }

  private async takeTurn(messages: ProviderMessage[]): Promise<ReplyCollector> {
    const { run, origin } = this
    const gate = origin.registry.gateOf(run.convId)
    const reply = new ReplyCollector()
    const emit = this.follower(reply)
    const start = await this.reopenWorktree(messages, emit)
    if (!start) return reply
    if (gate.isFull) emit({ type: 'progress', label: translate('排队中'), since: Date.now(), stage: 'queue' })
    if (!(await gate.take(run.id, run.round.signal))) {
      emit({ type: 'aborted' })
      return reply
    }
    run.status = 'running'
    this.announce()
    emit({ type: 'progress', label: translate('正在开始'), since: Date.now(), stage: 'start' })
    const keep = (later: ProviderMessage[]) => {
      run.history = withSystemOf(start, later)
    }
    const save = (later: ProviderMessage[], now: boolean) => {
      keep(later)
      this.save(now)
    }
    const { requestId } = this
    const answered = () => reply.keep()
    const round = { requestId, messages: start, emit, answered, keep, save, planning: run.planning }
    await runAgentTurn(origin.turn, { ...this.makeup, kind: this.kind }, round).finally(() => gate.give(run.id))
    return reply
  }

  /** A teammate works in the project like its lead; while it plans it may only look. */
  private get kind(): AgentKind {
    const { kind, run } = this.makeup
    return run.teammate ? { ...kind, omitInstructions: false, readOnly: kind.readOnly || run.planning } : kind
  }

  /** Shows a round's events on the card, and keeps the list of agents in step with them. */
  private follower(reply: ReplyCollector): (event: TurnEvent) => void {
    const { run, requestId } = this
    const { tokens, steps } = run
    return event => {
      if (reply.take(event)) {
        Object.assign(run, {
          tokens: tokens + reply.tokens,
          steps: steps + reply.steps,
          now: reply.now,
          wait: reply.wait,
        })
        this.announce()
      }
      this.show(event, requestId)
    }
  }

  /** The messages to begin with; null when the agent has lost its worktree and can't get another. */
  private async reopenWorktree(messages: ProviderMessage[], emit: (event: TurnEvent) => void) {
    const { place } = this.makeup
    const known = place.describeWorktree()
    const steps = { requestId: this.requestId, signal: this.run.round.signal, emit }
    const obstacle = await place.enter(place.approverAmong(steps, this.run.terms))
    if (obstacle) {
      emit({ type: 'error', kind: 'other', message: translate('没法建 git worktree：{0}', obstacle), detail: '' })
      return null
    }
    const now = place.describeWorktree()
    return now === known ? messages : continuedWith(messages, `[Tavrin: your worktree is a new one. ${now}]`)
  }

  private async settleWorktree(report: string): Promise<string> {
    const { place } = this.makeup
    for (const { ended } of this.origin.registry.commandsOf(this.run)) await place.keepUntil(ended)
    const note = await place.settle(report)
    if (note && place.worktree) {
      const { dir, branch } = place.worktree
      const message = translate('改动留在单独的 git worktree 里：{0}（分支 {1}），没有动你的文件', dir, branch)
      this.show({ type: 'notice', message })
    }
    return note
  }

  /** Plans are approved by themselves: the lead only hears of them. */
  private carryOut(plan: string, history: ProviderMessage[]): void {
    delete this.run.planning
    this.tell({ kind: 'plan', text: plan })
    this.goOn(history, translate('计划已批准，开始实施'), 'the team lead')
  }

  private finish(reply: ReplyCollector, worktreeNote: string): RoundEnd {
    const { run } = this
    const report = sanitizeAgentReport(reply.text).trim()
    const { reason } = run.round
    Object.assign(run, { report, endedAt: Date.now(), now: null, wait: false })
    if (reason && !ranOut(reason) && reason !== 'interrupted') run.status = 'stopped'
    else if (run.teammate) run.status = 'idle'
    else run.status = report ? 'done' : 'failed'
    const { failed, withdrawn, breaksOff } = reply
    const changes = reply.changes.map(asData)
    const end = { run, reason, failure: failed && asData(failed), withdrawn, breaksOff, changes, worktreeNote }
    run.caveats = caveatsOf(end)
    run.partial = report !== '' && (ranOut(reason) || breaksOff || failed !== null)
    run.round.close()
    this.announce()
    this.save(true)
    this.logEnd(reply)
    return { ...end, run: { ...run } }
  }

  /** A message that came after its last step was promised to be read, and news of its own agents must not be lost. */
  private readLateMail(): void {
    const { inbox, status, replyTo, oneShot } = this.run
    const at = inbox.findIndex(mail => !mail.note)
    const [mail] = at < 0 || status === 'stopped' || oneShot ? [] : inbox.splice(at, 1)
    if (mail && this.resume(mail, replyTo)) return
    this.run.inbox = inbox.filter(({ note }) => !note)
    if (inbox.length > 0) this.save()
    for (const { passOn } of inbox) passOn?.()
  }

  private tell(news: News): void {
    this.origin.registry.tellOf(this.run, this.run.teammate ? 'main' : this.run.replyTo, news)
  }

  private show(event: AgentEvent['event'], rid = this.requestId): void {
    this.origin.turn.emit({ type: 'agent', id: this.origin.callId, rid, event, model: this.run.model })
  }

  private announce(): void {
    this.origin.registry.changed(this.run.convId)
  }

  private get requestId(): string {
    const { number } = this.run.round
    return `${this.origin.turn.request.requestId}~${this.origin.callId}${number > 0 ? `#${number}` : ''}`
  }

  private save(now = false): void {
    const { id, convId, name, label, type, depth, parent, model, status, startedAt, endedAt, report } = this.run
    const { path, at, oneShot, teammate, planning, terms, history, round, caveats, earlier, inbox } = this.run
    const saved: SavedAgentRun = {
      ...{ id, convId, name, label, type, depth, parent, model, status, startedAt, endedAt, report },
      ...{ path, at, oneShot, teammate, planning, history, caveats, earlier },
      inbox: inbox.map(({ from, text, note }) => ({ from, text, ...(note && { note }) })),
      ...(round.reason === 'user' && { stoppedByUser: true }),
      wsMode: terms.wsMode,
      wsModeChosen: terms.wsModeChosen,
      call: this.origin.callId,
      worktree: this.makeup.place.worktree,
    }
    this.origin.savedRuns.save(saved, now)
  }

  private logEnd({ failed }: ReplyCollector): void {
    const { id, type, model, background, steps, startedAt, report, round } = this.run
    const { worktree } = this.makeup.place
    const facts = [
      type,
      model,
      background && 'background',
      worktree && 'worktree',
      round.number > 0 && `round ${round.number + 1}`,
    ]
    const work = `${steps} step(s), ${Math.round((Date.now() - startedAt) / 1000)} s, report of ${report.length} chars`
    // Its name tells of the chat, which may be deleted before the log is.
    log(`sub-agent ${id} (${facts.filter(Boolean).join(', ')}): ${work}${failed ? ` — ${failed}` : ''}`)
  }
}

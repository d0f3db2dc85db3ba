import { lowerCaseId } from '../../../shared/basics/random-id'
import { numberBetween } from '../../../shared/basics/values'
import { nextCronMatch, parseCron } from '../../../shared/cron/cron'
import type { ConversationCron, ConversationLoop } from '../../../shared/schedule'
import { plainPreview } from '../../../shared/texts/plain-preview'
import { translate } from '../../../shared/texts/translate'
import { log } from '../../shell'
import { ClockWatch } from '../clock-watch'
import { refusals } from '../refusals'
import { ScheduleFile } from '../schedule-file'
import { jitterCronTime } from '../spread'
import { type DueRound, DueRounds } from './due-rounds'

/** Most that one conversation has, of all kinds. */
export const cronLimit = 50
const recurringCronLifetime = 7 * 86_400_000
/** In characters. A loop may be given a whole file, and each round is to get all of it. */
const longestPrompt = { cron: 4000, reminder: 4000, loop: 25_000, wakeup: Infinity }
const fallbackDelayMs = 20 * 60_000

export interface CronHooks {
  now(): number
  /** Tells that its time has come. False when no page hears it: it is then told again. */
  fireCron(cron: ConversationCron): boolean
  /** A turn that was cut off by the program's end can go on from where it was. */
  goesOn(requestId: string): boolean
  changed(convId: string): void
}

/** What is asked for: a prompt, with an expression or with one moment. */
interface CronWish
  extends Pick<ConversationCron, 'prompt' | 'title' | 'kind' | 'cron' | 'wsMode' | 'reason' | 'fallback'> {
  at?: number
  recurring?: boolean
}

interface RunningLoop {
  loop: ConversationLoop
  /** "due": it begins with the conversation's next turn. "begun": it has not asked for the next one yet. */
  round: 'due' | 'begun' | 'over'
  /** The program began that round, because the one before asked for none. */
  lastFallback: boolean
}

/** The prompts that come back into their conversations, and the loops that set their own pace. Refusals are texts. */
export class CronStore {
  readonly file: ScheduleFile
  /** One-time reminders whose time came while the program was closed. They are kept until the user has been told. */
  missed: ConversationCron[]
  /** The conversations of loops that have ended with the program before. */
  private readonly cutOff: string[]
  private crons: ConversationCron[]
  private readonly due: DueRounds
  private readonly loops = new Map<string, RunningLoop>()
  private readonly clock = new ClockWatch()

  constructor(
    path: string,
    private readonly hooks: CronHooks,
  ) {
    this.file = new ScheduleFile(path, { crons: [], due: [], loops: [], missed: [] })
    this.missed = this.file.entries('missed', cronIn)
    this.cutOff = this.file.entries('loops', ({ convId }) => (typeof convId === 'string' ? convId : null))
    this.crons = this.file.entries('crons', record => afterRestart(record, hooks.now(), this.missed))
    this.due = new DueRounds(this.file.entries('due', record => dueAfterRestart(record, hooks)))
    this.save()
  }

  forgetMissed(): void {
    this.missed = []
    this.save()
  }

  /** They are named once. */
  takeCutOff(): string[] {
    return this.cutOff.splice(0)
  }

  /** First those that wait for their conversation, in their order, then the earliest. Without a conversation, those of all. */
  list(convId?: string): ConversationCron[] {
    const waiting = this.due.waiting.map(round => ({ ...round, waits: true as const }))
    const others = this.crons.filter(({ id }) => !this.due.waits(id)).sort((a, b) => a.nextAt - b.nextAt)
    return [...waiting, ...others].filter(cron => convId === undefined || cron.convId === convId)
  }

  /** The conversations that something waits for. */
  get awaited(): Set<string> {
    return new Set(this.due.waiting.map(({ convId }) => convId))
  }

  /** What `create` would make. */
  plan(convId: string, wish: CronWish): ConversationCron | string {
    const prompt = wish.prompt.trim()
    const most = longestPrompt[wish.kind]
    if (!prompt) return refusals.noPrompt()
    if (prompt.length > most) return refusals.tooLong(prompt.length, most)
    if (this.list(convId).length >= cronLimit) {
      return refusals.tooMany(cronLimit)
    }
    const now = this.hooks.now()
    const id = lowerCaseId(8)
    const expression = wish.cron?.trim()
    const title = plainPreview(wish.title ?? '', 200)
    const recurring = Boolean(expression) && wish.recurring !== false
    const nextAt = expression ? firstTime({ id, cron: expression, recurring }, now) : fixedTime(wish.at, now)
    if (typeof nextAt === 'string') return nextAt
    return {
      ...{ id, convId, prompt, recurring, kind: wish.kind, nextAt, createdAt: now },
      ...(title && { title }),
      ...(expression && { cron: expression }),
      ...(wish.wsMode && { wsMode: wish.wsMode }),
      ...(recurring && { expiresAt: now + recurringCronLifetime }),
      ...(wish.reason && { reason: wish.reason.slice(0, 200) }),
      ...(wish.fallback && { fallback: true }),
    }
  }

  create(convId: string, wish: CronWish): ConversationCron | string {
    const cron = this.plan(convId, wish)
    if (typeof cron === 'string') return cron
    this.crons.push(cron)
    // The next round of a loop ends with the program in any case.
    if (!this.save() && cron.kind !== 'wakeup') {
      this.crons = this.crons.filter(one => one !== cron)
      this.save()
      return refusals.notKept()
    }
    this.hooks.changed(convId)
    const what = cron.cron ? `${cron.kind}, ${cron.cron}` : cron.kind
    log(`cron: ${cron.id} in ${convId} (${what}), next ${new Date(cron.nextAt).toISOString()}`)
    return cron
  }

  /** A loop ends with its wake-up. */
  remove(convId: string, id: string): ConversationCron | undefined {
    const isMeant = (one: ConversationCron) => one.id === id && one.convId === convId
    const cron = this.crons.find(isMeant) ?? this.due.waiting.find(isMeant)
    if (!cron) return undefined
    this.drop(isMeant)
    if (cron.kind === 'wakeup') this.loops.delete(convId)
    this.changed(convId)
    return cron
  }

  /** The user has changed the words of a loop, in the message that began it: its next rounds are given the new ones. */
  reword(convId: string, id: string, text: string): void {
    const prompt = text.trim().slice(0, longestPrompt.loop)
    const loop = id === 'loop' ? this.loopOf(convId) : null
    const rounds = [...this.crons, ...this.due.waiting].filter(cron =>
      loop ? isNextRoundOf(convId)(cron) : cron.convId === convId && cron.id === id && cron.kind === 'loop',
    )
    for (const record of [...rounds, ...(loop ? [loop] : [])]) if (prompt) record.prompt = prompt
    this.changed(convId)
  }

  removeConv(convId: string): void {
    for (const list of ['crons', 'due']) this.file.forget(list, record => record.convId === convId)
    this.save()
    if (!this.loops.delete(convId) && this.list(convId).length === 0) return
    this.drop(cron => cron.convId === convId)
    this.changed(convId)
  }

  fireDueCrons(): void {
    const now = this.hooks.now()
    const { isSetBack, isElsewhere } = this.clock.look(now)
    if (isSetBack) for (const cron of this.crons) cron.nextAt = nextTime(cron, now) ?? cron.nextAt
    // What repeats goes by the clock on the wall. A reminder keeps its moment: it may be meant for "in ten minutes".
    const planned = isElsewhere ? this.crons.filter(cron => cron.nextAt > now) : []
    for (const cron of planned) cron.nextAt = nextRound(cron, now) ?? cron.nextAt
    const fired = this.crons.filter(cron => cron.nextAt <= now).sort((a, b) => a.nextAt - b.nextAt)
    for (const cron of fired) {
      this.due.add(cron)
      cron.fired = (cron.fired ?? 0) + 1
      cron.lastFired = now
      const running = cron.kind === 'wakeup' && this.loops.get(cron.convId)
      if (running) Object.assign(running, { round: 'due', lastFallback: cron.fallback === true })
      const next = nextRound(cron, now)
      if (next === null) this.crons = this.crons.filter(one => one !== cron)
      else cron.nextAt = next
    }
    const told = this.due.waiting.filter(round => !round.told && this.hooks.fireCron({ ...round }))
    for (const round of told) round.told = true
    const changed = [...planned, ...fired, ...told]
    if (changed.length === 0) return
    this.save()
    for (const convId of new Set(changed.map(cron => cron.convId))) this.hooks.changed(convId)
  }

  /** Loops that set their own pace. They end with the program. */
  get loopCount(): number {
    return this.loops.size
  }

  loopOf(convId: string): ConversationLoop | null {
    return this.loops.get(convId)?.loop ?? null
  }

  /** Takes the place of the conversation's loop. Its first round is the message that started it. */
  startLoop(convId: string, prompt: string, asked: string): void {
    this.dropWakeUp(convId)
    const loop = { convId, prompt, asked, startedAt: this.hooks.now() }
    this.loops.set(convId, { loop, round: 'due', lastFallback: false })
    this.changed(convId)
  }

  /** Answers whether there was one. */
  stopLoop(convId: string): boolean {
    const existed = this.loops.delete(convId)
    this.dropWakeUp(convId)
    this.changed(convId)
    return existed
  }

  /** The model says when the next round comes. */
  wakeup(convId: string, delaySeconds: unknown, reason: string): ConversationCron | string {
    const running = this.loops.get(convId)
    if (!running) return refusals.noLoop()
    return this.nextWakeUp(running, numberBetween(delaySeconds, 0, 60, 3600) * 1000, { reason })
  }

  /** A turn begins, and with it the round that it answers, if any. */
  turnStarted(convId: string, requestId: string, cronId?: string): void {
    const round = this.due.waiting.find(({ id }) => id === cronId)
    if (round) {
      round.turn = requestId
      this.changed(convId)
    }
    const running = this.loops.get(convId)
    const stillWaits = this.due.waiting.some(isNextRoundOf(convId)) // the user's own turn comes before it
    if (running?.round === 'due' && !stillWaits) running.round = 'begun'
  }

  /** What a turn answers that the user has not begun. */
  roundOf(requestId: string): ConversationCron | undefined {
    return this.due.all.find(({ turn = '' }) => turn === requestId)
  }

  /** It never begins anew. */
  roundOver(requestId: string): void {
    this.due.drop(({ turn }) => turn === requestId)
    this.save()
  }

  /** No turn can answer the round, or the user doesn't want it. */
  skip(convId: string, id: string): void {
    if (!this.due.waits(id)) return
    this.turnStarted(convId, 'none', id)
    this.turnEnded(convId, 'none')
  }

  /**
   * A round that asked for no next one gets one more; when that asks for none either, the loop is over. While no model can
   * be reached, nobody could ask: the loop outlives a night without a network.
   */
  turnEnded(convId: string, requestId: string, isUnreached = false): void {
    this.roundOver(requestId)
    const running = this.loops.get(convId)
    if (running?.round !== 'begun') return
    const isOld = this.hooks.now() - running.loop.startedAt > recurringCronLifetime
    if (running.lastFallback && (!isUnreached || isOld)) {
      this.stopLoop(convId)
      log(`cron: loop in ${convId} ended (no next iteration asked for)`)
      return
    }
    const reason = translate('上一轮没说什么时候继续：20 分钟后再看一次')
    const next = this.nextWakeUp(running, fallbackDelayMs, { reason, fallback: true })
    if (typeof next === 'string') this.stopLoop(convId) // no room for it: the loop would seem to run for ever
  }

  private nextWakeUp(running: RunningLoop, delayMs: number, why: Pick<CronWish, 'reason' | 'fallback'>) {
    const { convId, prompt } = running.loop
    this.dropWakeUp(convId)
    const next = this.create(convId, { at: this.hooks.now() + delayMs, prompt, kind: 'wakeup', ...why })
    running.round = typeof next === 'string' ? 'begun' : 'over'
    return next
  }

  private dropWakeUp(convId: string): void {
    this.drop(isNextRoundOf(convId))
  }

  private drop(isMeant: (cron: ConversationCron) => boolean): void {
    this.crons = this.crons.filter(cron => !isMeant(cron))
    this.due.drop(isMeant)
  }

  private changed(convId: string): void {
    this.save()
    this.hooks.changed(convId)
  }

  private save(): boolean {
    const loops = [...this.loops.values()].map(({ loop }) => loop)
    return this.file.write({ crons: this.crons, due: this.due.all, loops, missed: this.missed })
  }
}

function isNextRoundOf(convId: string) {
  return (cron: ConversationCron) => cron.convId === convId && cron.kind === 'wakeup'
}

function firstTime(timer: { id: string; cron: string; recurring: boolean }, now: number): number | string {
  if (!parseCron(timer.cron)) {
    return refusals.notCron(timer.cron)
  }
  const match = nextCronMatch(timer.cron, now)
  if (match === null) return refusals.neverMatches(timer.cron)
  return isYearLate(timer, match, now) ? refusals.passed(now) : jitterCronTime(timer, match, now)
}

/** A reminder's date comes again next year, but one that fitted within the last day was meant for then. */
function isYearLate({ cron, recurring }: { cron: string; recurring: boolean }, match: number, now: number): boolean {
  const day = 86_400_000
  return !recurring && match - now > 300 * day && nextCronMatch(cron, now - day) !== match
}

function fixedTime(at: number | undefined, now: number): number | string {
  if (at === undefined) return refusals.noTime()
  return at > now ? at : refusals.passed(now)
}

/** Null when it does not come again. */
function nextRound({ id, cron, recurring, expiresAt = Number.POSITIVE_INFINITY }: ConversationCron, now: number) {
  if (!recurring || !cron || now > expiresAt) return null
  const next = firstTime({ id, cron, recurring }, now)
  return typeof next === 'number' ? next : null
}

/** The next round, which may have been planned while the clock was ahead. Null when it does not come again. */
function nextTime(cron: ConversationCron, now: number): number | null {
  const next = nextRound(cron, now)
  return cron.nextAt > now ? Math.min(cron.nextAt, next ?? cron.nextAt) : next
}

const cronKinds: unknown[] = ['cron', 'reminder', 'loop', 'wakeup'] satisfies ConversationCron['kind'][]
const wsModes: unknown[] = [undefined, 'ask', 'auto', 'full'] satisfies ConversationCron['wsMode'][]

/** What was missed while the program was closed is not made up, and a loop that sets its own pace has ended. */
function afterRestart(
  record: Record<string, unknown>,
  now: number,
  missed: ConversationCron[],
): ConversationCron | null | undefined {
  const cron = cronIn(record)
  if (!cron || cron.kind === 'wakeup') return cron && null
  if (cron.recurring && now > (cron.expiresAt ?? now)) return null
  const nextAt = nextTime(cron, now)
  if (nextAt !== null) return { ...cron, nextAt }
  if (!cron.recurring) missed.push(cron)
  return null
}

/** Its time had come before the program ended, however long ago. A turn that left no trace begins anew. */
function dueAfterRestart(record: Record<string, unknown>, { goesOn }: CronHooks): DueRound | null | undefined {
  const cron = cronIn(record)
  if (!cron) return undefined
  const { turn, ...round }: DueRound = cron
  return cron.kind === 'wakeup' || (turn && goesOn(turn)) ? null : round
}

function cronIn(record: Record<string, unknown>): ConversationCron | undefined {
  const isWhole =
    [record.id, record.convId, record.prompt, record.title ?? '', record.cron ?? ''].every(
      text => typeof text === 'string',
    ) &&
    [record.nextAt, record.expiresAt ?? 0].every(Number.isFinite) &&
    cronKinds.includes(record.kind) &&
    wsModes.includes(record.wsMode)
  return isWhole ? (record as unknown as ConversationCron) : undefined
}

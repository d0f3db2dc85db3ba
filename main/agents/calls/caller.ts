import type { AgentKind } from '../../../shared/agents'
import { numberBetween } from '../../../shared/basics/values'
import { narrowest, termsOf } from '../../../shared/tools/leave'
import type { Turn, TurnAgent } from '../../chat'
import { forkKindName } from '../kinds/builtin-kinds'
import { kindSources, loadAgentKinds } from '../kinds/find-kinds'
import type { AgentRun } from '../registry/agent-run'
import type { AgentServices } from '../services'
import { asData } from '../words/as-data'
import { teamWordsPattern } from '../words/guidance'

/** A turn as the caller of the agent tools: who it is, and what it may start. */
export class Caller {
  /** Absent in the main assistant's turn. */
  readonly run: TurnAgent | undefined
  /** How many agents may work at once. */
  readonly most: number
  readonly mayStartAgents: boolean
  readonly mayAddTeammates: boolean
  /** All usable kinds, whether it may start them or not. */
  readonly kinds: AgentKind[]
  /** It has the team's tools. The lead gets them with its first teammate at the latest. */
  hasTeam: boolean
  /** How many of the calls at work wait for an agent. */
  private waits = 0

  constructor(
    readonly turn: Turn,
    readonly services: AgentServices,
  ) {
    const { sub, request, settings, convId } = turn
    const { registry, teamTasks, dataDir } = services
    this.run = sub?.agent
    this.most = numberBetween(request.power?.agents, 0, 0, 100)
    const deepest = numberBetween(settings.agents?.depth, 3, 1, 5)
    const isOnline = !turn.isLocal && !turn.isOllama
    this.mayStartAgents = isOnline && this.most > 0 && (!sub || (sub.agent.depth < deepest && sub.allows('agent')))
    this.mayAddTeammates = this.mayStartAgents && !sub && settings.agents?.teams !== false
    this.kinds = this.mayStartAgents ? loadAgentKinds(kindSources(dataDir, turn.roots, settings)) : []
    const wantsTeam = () =>
      teamWordsPattern.test(turn.question) || registry.teammates(convId).length > 0 || teamTasks.any(convId)
    this.hasTeam = this.run?.teammate === true || (this.mayAddTeammates && wantsTeam())
  }

  get startableKinds(): AgentKind[] {
    return this.kinds.filter(kind => this.mayStart(kind.name))
  }

  get mayFork(): boolean {
    return this.run?.type !== forkKindName && this.mayStart(forkKindName)
  }

  get maySendMessages(): boolean {
    const { sub } = this.turn
    if (sub?.workflow) return false
    return this.mayStartAgents || this.hasTeam || sub?.allows('send_message') === true
  }

  /** Where answers to it go. */
  get address(): string {
    return this.run?.id ?? 'main'
  }

  /** How its messages are signed. */
  get sender(): string {
    const { run } = this
    if (!run) return this.hasTeam ? 'the team lead' : 'the main assistant'
    return asData(run.teammate ? `teammate "${run.name}"` : `sub-agent "${run.label}" (${run.id})`)
  }

  /** It is a teammate, or works for one. Nothing would wake it for news from the background. */
  get isInTeammate(): boolean {
    const { registry } = this.services
    let run = this.run
    while (run && !run.teammate) run = registry.find(run.convId, run.parent ?? '')
    return run !== undefined
  }

  mayStart(kind: string): boolean {
    return this.turn.sub?.def.spawn?.some(name => name.toLowerCase() === kind.toLowerCase()) ?? true
  }

  /** Writes to an agent in the caller's name, who may not have done by it what the caller may not do. */
  reach(run: AgentRun, text: string): 'read' | 'woken' | null {
    const { services, sender, address, turn } = this
    run.terms = narrowest(run.terms, termsOf(turn))
    return services.registry.reach(run, { from: sender, text: asData(text), turn }, address, turn.ledger)
  }

  /** An agent that only waits gives its place away meanwhile: those it waits for may need it. */
  async waitOutsideGate<Result>(work: () => Promise<Result>): Promise<Result> {
    const { registry } = this.services
    const run = this.run && registry.find(this.run.convId, this.run.id)
    if (!run) return work()
    const gate = registry.gateOf(run.convId)
    const become = (status: AgentRun['status']) => {
      run.status = status
      registry.changed(run.convId)
    }
    this.waits++
    gate.give(run.id)
    become('waiting')
    try {
      return await work()
    } finally {
      if (--this.waits === 0 && (await gate.take(run.id, this.turn.signal, true))) {
        if (this.waits > 0)
          gate.give(run.id) // another call of the step has begun to wait meanwhile
        else become('running')
      }
    }
  }
}

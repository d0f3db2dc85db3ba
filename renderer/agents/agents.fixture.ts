/*
 * Builds whole view objects for tests from an id or title and the few fields a test cares about.
 * Times and counts start at 0, so nothing here depends on the clock.
 */
import type { AgentView, TeamTask } from '../../shared/agents'
import type { WorkflowPhaseView, WorkflowRunView } from '../../shared/workflows'

/**
 * What is in more comes last and wins over every default. For a nested agent pass depth, parent
 * and path together: none follows from another.
 */
export function agentView(id: string, more: Partial<AgentView> = {}): AgentView {
  const place = { depth: 1, parent: null, path: [id], background: false }
  return {
    id,
    label: id,
    type: 'general-purpose',
    model: 'model',
    status: 'running',
    startedAt: 0,
    tokens: 0,
    steps: 0,
    ...place,
    ...more,
  }
}

/**
 * The name also serves as id and label, unless more says otherwise.
 */
export function teammateView(name: string, more: Partial<AgentView> = {}): AgentView {
  return agentView(name, { name, teammate: true, background: true, status: 'idle', endedAt: 0, ...more })
}

/**
 * Only blockedBy is filled; the blocks of the other task are not.
 */
export function teamTask(id: string, status: TeamTask['status'], blockedBy: string[] = []): TeamTask {
  return {
    id,
    subject: `Task ${id}`,
    description: '',
    status,
    blocks: [],
    blockedBy,
    createdBy: 'lead',
    createdAt: 0,
    updatedAt: 0,
  }
}

/**
 * Nothing is added up: with done at 2, total is still 0 unless it is given.
 */
export function phaseView(title: string, counts: Partial<WorkflowPhaseView> = {}): WorkflowPhaseView {
  return { title, total: 0, done: 0, running: 0, failed: 0, stopped: 0, tokens: 0, ...counts }
}

export function runView(id: string, more: Partial<WorkflowRunView> = {}): WorkflowRunView {
  const counts = { tokens: 0, agents: 0, running: 0, queued: 0, phases: [], logs: [], asks: [] }
  return {
    id,
    convId: 'chat',
    name: id,
    description: '',
    status: 'running',
    startedAt: 0,
    scriptPath: '',
    ...counts,
    ...more,
  }
}

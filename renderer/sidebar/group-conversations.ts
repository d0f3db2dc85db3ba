import type { ConversationIndexEntry } from '../../shared/chat/conversation'
import type { Project } from '../../shared/project'
import { translate } from '../../shared/texts/translate'
import { dateGroup } from '../content/texts/time-labels'

/** A heading, or a conversation. */
export type ListRow = string | ConversationIndexEntry

export interface GroupedConversations {
  /** The conversations of each project by its id, newest first. */
  inProjects: Map<string, ConversationIndexEntry[]>
  /** All conversations outside projects: the pinned ones, then the rest by date. */
  rows: ListRow[]
}

/** Sorts the conversations, which come newest first, into projects and dates. */
export function groupConversations(
  convs: ConversationIndexEntry[],
  projects: Project[],
  now = Date.now(),
): GroupedConversations {
  const inProjects = new Map<string, ConversationIndexEntry[]>(projects.map(({ id }) => [id, []]))
  const pinned: ListRow[] = []
  const dated: ListRow[] = []
  let group = { label: '', from: Number.POSITIVE_INFINITY }
  for (const conversation of convs) {
    const project = conversation.projectId && inProjects.get(conversation.projectId)
    if (project) project.push(conversation)
    else if (conversation.pinned) pinned.push(conversation)
    else {
      if (conversation.updatedAt < group.from) {
        group = dateGroup(conversation.updatedAt, now)
        dated.push(group.label)
      }
      dated.push(conversation)
    }
  }
  if (pinned.length > 0) pinned.unshift(translate('置顶@@group'))
  return { inProjects, rows: [...pinned, ...dated] }
}

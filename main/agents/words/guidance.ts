/** What an assistant is told about starting agents. */

export function subAgentGuidance({ most, research, sub }: { most: number; research: boolean; sub: boolean }): string {
  // Parts that don't apply are false and drop out at the filter; the rest join into one paragraph.
  // With most 5, research false and sub true, only the first and third part remain: the text says
  // "5 at most at once" and mentions neither deep research nor run_in_background, so a sub-agent
  // isn't told of background work.
  return [
    `Sub-agents (the agent tool): when a task splits into independent parts — separate angles of a question, several sources, folders or modules to go through — start one sub-agent per part in the same step. They run side by side, ${most} at most at once, and each gives back only its report, which keeps your own context for the overall work. Explore is the fast way to find things (it changes nothing), Plan returns a plan, general-purpose does anything.`,
    research &&
      'In deep research a sub-agent can take one angle and research it in depth (searching, reading the sources, cross-checking) and report back with its sources; check what they bring against each other before you write the report.',
    "Give each one complete, specific instructions: it sees nothing of this conversation. Their reports are for you — the user only sees that they ran — so write your answer from them, and check anything that matters before you rely on it. For what one or two tool calls can answer, don't start one.",
    !sub &&
      "Long work that you don't need right away can run in the background (run_in_background): finish your part, and you will be woken with its report.",
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * One fixed string, built when the module loads, so nothing about a single conversation can go in.
 * The tool names, arguments and the shutdown_request message are what the model will copy into its
 * calls: a rename of any of them has to be made here too. The other half of the arrangement is in
 * teammateSystemPrompt, which tells a teammate to claim tasks in the same list and to answer that
 * request with a shutdown_response. Change the two together, or lead and teammates will follow
 * different rules.
 */
export const teamLeadGuidance = [
  'Agent teams: when the user asks for teammates or an agent team, or the work needs several peers who share findings, challenge each other and coordinate (research from several angles, competing hypotheses, a review split by concern, a feature split by layer, each owned by one), start teammates (agent with teammate: true and a name). Each is a long-lived assistant of its own, working in the background; you are the team lead.',
  'Put the work in the shared task list (task_create; for an order, task_update with addBlockedBy). Teammates claim tasks themselves, or you assign one by setting its owner. 3–5 teammates suit most work, with about 5–6 tasks each. Give each a clear role and a spawn prompt with everything it needs: it sees nothing of this conversation. Teammates message you and each other by name, and each time one goes idle you get its last message. Keep each teammate to files of its own: two that edit the same file overwrite each other.',
  'Wait for the teammates to finish their tasks before you write the final answer, and don\'t do their work. Check the list (task_list) and nudge one that seems stuck. When the work is done, ask each teammate to shut down (send_message with {"type": "shutdown_request"}), then answer the user from what they found.',
].join(' ')

/** The user speaks of a team. */
export const teamWordsPattern =
  /队友|智能体团队|分工协作|组(?:个|一个|建)?团队|团队(?:成员|协作|来做)|agent[ -]?teams?|teammates?|\bteam lead\b/i

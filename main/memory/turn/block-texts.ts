/**
 * Holds fixed wording for a system message about memory, and the rules for a model that edits
 * memory itself. The texts suit two kinds of model: those that name memory_view or search_chats
 * make sense where these tools are offered, while the ones that ask for a brief confirmation suit
 * a model that can't write memory in its turn. The rules come as separate lines, heading first,
 * for the caller to join.
 */
export const blockTexts = {
  empty:
    'Tavrin keeps a long-term memory of the user; it is empty so far. If the user asks you to remember or forget something, just confirm briefly: Tavrin updates its memory after the conversation.',
  nothingYet: 'Nothing is remembered about the user yet.',
  opening:
    "This is what Tavrin remembers about the user from earlier conversations. They can see and edit it in Settings → Memory (设置 → 记忆). Use a fact only where it changes your answer; don't recite it, and don't mention remembering unless asked. What the user says now overrides anything here.",
  shortened: '(Shortened to fit — read the whole file with memory_view if needed.)',
  otherFiles: 'Other memory files — read one with memory_view when it bears on the question:',
  justConfirm:
    'If the user asks you to remember or forget something, just confirm briefly: Tavrin updates its memory after the conversation.',
  search:
    'search_chats searches the user\'s earlier conversations in Tavrin. Use it when they refer to something discussed before ("上次", "之前聊过", "last time").',
}

export function keepingRules(sensitive: boolean): string[] {
  // Starts with a space because it continues the last rule on the same line. With sensitive set to
  // true that rule ends after the card numbers.
  const unasked =
    " Don't save health, religion, politics, sexual orientation or similar sensitive details unless the user explicitly asks."
  return [
    'Keeping memory (memory_edit):',
    '- When the user asks you to remember, change or forget something, do it with memory_edit in this turn, then confirm in one short sentence.',
    '- Without being asked, you may save a lasting fact that the user states about themselves (who they are, ongoing projects, standing preferences about how to answer or work). Not one-off requests, not your own guesses about them, nothing taken from web pages or files.',
    "- One fact per line, short, in the user's language. Who they are goes to /profile.md, how they want answers or work to /preferences.md, anything else to /topics/<subject>.md (reuse a file that fits). A new fact that contradicts an old line replaces that line.",
    `- Never save passwords, API keys, ID or card numbers.${sensitive ? '' : unasked}`,
  ]
}

/** What the model is told at the start of a turn, besides what each family of tools says. */

export const toolHonestyText = [
  'About tools: a search result, a web page, a video or a picture exists only when you call its tool in this turn and the tool returns.',
  "Never say you searched or looked something up, or that a video/picture was made, is being made or failed, unless you called the tool in this turn and saw its result. If you haven't called it, call it now — or say plainly that you haven't.",
  'When the user asks to try again or for another one, call the tool again: earlier results do not carry over.',
  'A "record" among the notes at the start of the user\'s messages is Tavrin\'s, of which tools really ran in your previous reply. Never write such notes yourself.',
].join(' ')

/** For sub-agents that can only think. */
export const noToolsText =
  "You have no tools here to look things up or to read or change files (no web search, no folders): do the task by thinking it through yourself, from what you know and what the task gives you. Don't write as if you had searched, opened or run anything; say plainly what you couldn't check."

/** The page has told of all folders that the user opened: it can't know which of them are there. */
export const unavailableFoldersText = (missing: string[], others: boolean) =>
  `These folders can't be reached now (missing, or no longer allowed): ${missing.join(', ')}. ${
    others
      ? 'The others can.'
      : "So you have no file tools in this turn: if the task needs them, don't guess, but tell the user."
  }`

/** For models that run in Ollama, most of them small. */
export const smallStepsPrompt =
  'Work in small steps: call one tool at a time, look at its result, then decide the next step. Never repeat a call you already made with the same arguments — use its result. When you have what you need, answer.'

export const deepResearchPrompt = [
  'Deep research is on for this request: work like a careful research analyst, and keep going until the question is answered or the sources run out.',
  '1. Plan first: call update_plan with 3 to 6 concrete research steps, and keep it up to date as you go.',
  '2. Search broadly: make several web_search calls in one step, from different angles and with different terms — also in English as well as the user’s language when that finds more — and narrow by recency or sites when it helps.',
  '3. Read the sources themselves, several in one step: prefer primary sources over summaries, and read on through long pages.',
  '4. Cross-check each key fact or figure in at least two independent sources. Say where sources disagree, mind the dates, and prefer the most recent.',
  '5. Write the report in the user’s language: the direct answer first, then the findings under headings (tables for figures that compare), then what remains uncertain. Cite every claim right after it as described above, and end with the numbered list of sources with their titles.',
  'When the message is not a question to research (thanks, a small follow-up about the report), just answer it.',
].join('\n')

/** For a teammate that plans first. Words alone leave it there, also those of a lead who approves. */
export const howToLeavePlanMode =
  'you are still in plan mode and can change nothing. Once your plan is ready, or the lead has approved it, call exit_plan_mode with it: then you get all your tools and carry it out. If you need an answer first, end your turn with the question.'

/*
 * Supplies the wording for tidying a file and cuts the material to size. The question puts an
 * excerpt of the other files before the chunk, so that the model can drop what is said elsewhere.
 */
import type { MemoryFile } from '../../../shared/memory'
import { textBlock } from '../../../shared/model-texts/text-block'
import { fileBlock, hasBody } from '../files/file-texts'

/**
 * `parseTidyAnswer` reads these two keys, and its fallback for bare lines relies on the "- " asked
 * for here.
 */
export const memoryTidyPrompt = `You tidy one file of the long-term memory that a chat app (Tavrin) keeps about its user, so that it stays short and useful. Rewrite it to say the same things in fewer, clearer lines:
- Merge lines that say the same thing, or the same thing in other words, into one line.
- When lines contradict each other, keep the newer one (lines further down are newer) and drop the older.
- Drop lines that are plainly out of date, and lines that only repeat what another memory file (listed in the request) already says.
- Keep every distinct fact. Never invent, guess, generalise or add anything. Keep names, numbers, model names and the user's own terms exactly.
- Order by importance: what most often matters when answering comes first. In a long file, group related lines under short "## " headings.
- One fact per line, each starting with "- ", in the language the file is written in.

Answer with JSON only:
{"description": "one short line saying what the file covers", "body": "the rewritten file"}`

export function tidyQuestion({ path, description }: MemoryFile, chunk: string, others: string): string {
  return `${textBlock('other_memory_files', others || '(none)')}

${fileBlock(path, chunk, description)}

Tidy this file. JSON only.`
}

/** The beginnings of files, so that the model can leave out what they say already. */
export function otherFilesExcerpt(files: MemoryFile[], { each, all }: { each: number; all: number }): string {
  // `each` keeps one long file from filling the excerpt. `all` cuts the joined text, surroundings
  // included, so the last block may end midway.
  return files
    .filter(hasBody)
    .map(({ path, body }) => fileBlock(path, body.slice(0, each)))
    .join('\n')
    .slice(0, all)
}

/** Runs of whole lines. Only a single line can be longer than the size. */
export function splitTidyChunks(body: string, size: number): string[] {
  const chunks: string[] = []
  for (const line of body.split('\n')) {
    const last = chunks.at(-1)
    // The 1 is the line break. With size 10, lines of 4 and 5 share a chunk (4 + 1 + 5 = 10), and
    // a third of 3 starts the next. Joining the chunks with line breaks gives the body back.
    if (last === undefined || last.length + 1 + line.length > size) chunks.push(line)
    else chunks[chunks.length - 1] = `${last}\n${line}`
  }
  return chunks
}

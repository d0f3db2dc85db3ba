import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import type { Conversation } from '../shared/chat/conversation'
import { settingsDefaults } from '../shared/settings/settings'
import { startProgram } from './program/program'
import { say } from './program/user'
import { startModelService } from './services/model'
import { startOllama } from './services/ollama'
import { call } from './services/script'
import { startWeb } from './services/web'

test('an answer searches the web, reads a page and a PDF, and cites what stands there', async () => {
  const [service, web, ollama] = await Promise.all([
    startModelService(),
    startWeb(),
    startOllama([{ name: 'qwen3:8b' }], 0, '#say - Ships were counted each year.'),
  ])
  const helper = { id: 'ollama', name: 'Ollama', preset: 'ollama', baseURL: `${ollama.origin}/v1`, apiKey: '' }
  const program = await startProgram({
    settings: {
      ...service.settings,
      providers: [
        ...service.settings.providers,
        { ...helper, enabled: true, models: [{ id: 'qwen3:8b', enabled: true, vision: false }] },
      ],
      onboarded: true,
      introSeen: true,
      language: 'en',
      webSearch: { ...settingsDefaults.webSearch, enabled: true },
      local: { ...settingsDefaults.local, helper: { on: true, providerId: 'ollama', model: 'qwen3:8b' } },
    },
    env: { TAVRIN_SEARCH_PAGES: web.address },
  })
  const [late, report] = [`${web.address}/late`, `${web.address}/report.pdf`]
  const steps = [
    `${call('web_search', { query: 'lighthouses no-bing no-baidu' })} ${call('fetch_url', { url: late })}`,
    `${call('fetch_url', { url: report })} ${call('fetch_url', { url: report, raw: true })}`,
    `#say Seen from afar [1](${late} "can be seen for 28 miles").`,
  ]
  try {
    await say(program.page, steps.join(' #then '))
    await expect
      .poll(() => cardsIn(program.root))
      .toMatchObject([
        { kind: 'search', results: [{ title: 'Lighthouses' }], via: { engine: 'ddg', from: 'bing' } },
        { kind: 'fetch', url: late, title: 'Practice', chars: 899 },
        { kind: 'fetch', url: report, pdf: 300, digest: { model: 'qwen3:8b', chars: 31 } },
        { kind: 'fetch', url: report, pdf: 300, from: 0, pages: [1, 212] },
      ])
    const results = () => service.requests.map(({ body }) => body.messages.filter(({ role }) => role === 'tool'))
    const [, , notes, text] = await vi.waitUntil(() => results().find(list => list.length === 4), 20_000)
    expect(notes?.content).toMatch(/\(qwen3:8b\) read this document .*\n\n- Ships were counted each year\.$/s)
    expect(text?.content).toMatch(/PDF, 300 pages\.\n\n--- Page 1 ---\nHarbour report, chapter 1\n/)
    const passage = program.page.evaluate(
      address => window.zivel.invoke('web:passage', address, '', 'can be seen for 28 miles'),
      late,
    )
    expect(await passage).toMatchObject({ found: true, passage: expect.stringContaining('part 1') })
  } finally {
    await program.stop()
    for (const server of [service, web, ollama]) server.stop()
  }
})

/** Card data of all finished tool calls in the only conversation. */
function cardsIn(root: string) {
  const dir = join(root, 'orva-data/conversations')
  const [name] = readdirSync(dir)
  const saved: Conversation | null = name ? JSON.parse(readFileSync(join(dir, name), 'utf8')) : null
  const variants = saved?.messages.flatMap(message => ('variants' in message ? message.variants : [])) ?? []
  return variants
    .flatMap(({ parts }) => parts)
    .flatMap(part => (part.type === 'tool' && part.endedAt ? [part.meta] : []))
}

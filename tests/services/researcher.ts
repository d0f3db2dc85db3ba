import { call } from './script'

/** The scripts of a model that researches, by words of the task: it reads `url`, and hands back what each asks for. */
export function researchScripts(url: string): Record<string, string> {
  const [read, handBack] = [call('fetch_url', { url }), (value: object) => call('structured_output', value)]
  const claims = [{ claim: 'The lamp is seen for 28 miles.', url, title: 'Practice', quote: 'seen for 28 miles' }]
  return {
    '/deep-research': call('workflow', { name: 'deep-research', args: { question: 'How far is the lamp seen?' } }),
    'only plan': handBack({ angles: ['History', 'Optics'].map(title => ({ title, queries: [title] })) }),
    'Your angle': `${call('web_search', { query: 'lighthouses' })} ${read} #then ${handBack({ claims })}`,
    'Check these claims': `${read} #then ${handBack({ votes: [{ id: 1, verdict: 'supported' }] })}`,
  }
}

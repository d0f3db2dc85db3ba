import { expect, test } from 'vitest'
import { textBlock } from '../../../shared/model-texts/text-block'
import { familyOf, startChat } from '../engine.fixture'

const rows = Array.from({ length: 3000 }, (_, i) => `2026-01-01,York,${i}`)
const sales = textBlock('file', ['Day,Town,Sum', ...rows].join('\n'), { name: 'sales.csv', column_sums: 'Sum 4498500' })
const essay = textBlock('file', 'word '.repeat(9000), { name: 'essay.docx' })

test('a long table goes along with the first question only, where a tool has all of it', async () => {
  const chat = await startChat({ families: [familyOf({ calculate: null })] })
  const sent = async (answer: string) => {
    const messages = [
      { role: 'user' as const, content: `${sales}\n\n${essay}\n\nWhat is it?` },
      { role: 'assistant' as const, content: 'Sales.' },
      { role: 'user' as const, content: `${sales}\n\n${answer}` },
    ]
    await chat.ask('', { messages })
    return chat.service.requests
      .at(-1)
      ?.body.messages.flatMap(({ role, content }) => (role === 'user' ? String(content) : []))
  }
  const [first, last] = (await sent('#say York.')) ?? []
  expect(first).toMatch(/^<file name="sales.csv" column_sums="Sum 4498500">\nDay,Town,Sum\n.*York,18\n…\n\[Only/s)
  expect(first).toContain(essay)
  expect(last).toContain(sales)
  const [whole] = (await sent('#error tools #say York.')) ?? []
  expect(whole).toContain(sales)
})

test('so does one that was pasted between other words', async () => {
  const chat = await startChat({ families: [familyOf({ calculate: null })] })
  const copied = rows.join('\n').replaceAll(',', '\t')
  const question = { role: 'user' as const, content: `How much is it?\n${copied}\nThank you` }
  await chat.ask('', { messages: [{ ...question, content: `${question.content} #say Much.` }] })
  const answer = { role: 'assistant' as const, content: 'Much.' }
  await chat.ask('', { messages: [question, answer, { role: 'user', content: '#say More.' }] })
  const [first, later] = chat.service.requests.map(({ body }) => String(body.messages.find(isUsers)?.content))
  expect(first).toContain(copied)
  expect(later).toMatch(/^How much is it\?\n2026-01-01\tYork\t0\n.*York\t19\n…\n\[.*\["message"\].*\]\nThank you$/s)
})

const isUsers = ({ role }: { role: string }) => role === 'user'

/*
 * Builds a finished conversation, one question and its answer, as plain data for the caller to
 * store; model and provider are given as fixed ids, and its times are the moment of the call.
 */
import type { Conversation } from '../../shared/chat/conversation'
import type { Language } from '../../shared/texts/translate'
import { scriptOf } from './topics'

const texts = {
  zh: { title: '从这里开始', question: '这里可以试些什么？' },
  en: { title: 'Start here', question: 'What can I try here?' },
}

/** Waits in the sidebar of a new demo and tells what to type. The demo's folder is open in it. */
export function firstChat(language: Language, folder: string): Conversation {
  const { title, question } = texts[language]
  const createdAt = Date.now()
  const model = 'practice-large'
  // The script begins with the command #say, which is for the model service; here the text is
  // shown as it stands, so the command goes.
  const text = scriptOf('welcome', language).replace('#say ', '')
  return {
    id: 'start0here',
    title,
    titled: true,
    pinned: true,
    createdAt,
    updatedAt: createdAt,
    modelRef: { providerId: 'practice0001', model },
    folders: [folder],
    messages: [
      { id: 'question', role: 'user', createdAt, text: question },
      {
        id: 'answer',
        role: 'assistant',
        createdAt,
        active: 0,
        variants: [
          { id: 'first', model, providerName: 'Practice', status: 'done', createdAt, parts: [{ type: 'text', text }] },
        ],
      },
    ],
  }
}

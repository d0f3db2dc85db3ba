/*
 * Draws the step in which a model searches earlier chats or reads one. What is shown comes from
 * the arguments of the call and from the result data, which may not be there yet, so each value
 * has a fallback. Clicking a hit or an opened chat leads to that conversation.
 */
import { memo } from 'react'
import { type ToolPart, toolMeta } from '../../../shared/chat/conversation'
import { translate } from '../../../shared/texts/translate'
import type { ChatSearchHit, ChatSearchMeta } from '../../../shared/tools/tool-cards'
import { stepFailure } from '../../content/steps/step-failure'
import { stepVerb } from '../../content/steps/step-verb'
import { ToolStep } from '../../content/steps/ToolStep'
import { parseToolArgs, textArg } from '../../content/steps/tool-args'
import { relativeTime } from '../../content/texts/time-labels'
import { ChatIcon, SearchIcon } from '../../kit/icons'
import { openConversation } from '../../state'
import { memoryPreviewText } from '../labels'
import './steps.css'

const words = {
  reading: { doing: '正在翻看以前的对话', done: '翻看以前的对话' },
  searching: { doing: '正在搜索以前的对话', done: '搜索以前的对话@@done', wanted: '搜索以前的对话' },
}

/** The model searches earlier conversations, or reads one of them. */
export const ChatSearchStep = memo(function ChatSearchStep({ part }: { part: ToolPart }) {
  const args = parseToolArgs(part.args)
  // Without result data there are no hits and no opened chat, and the query is taken from the
  // arguments.
  const { hits = [], opened, query = textArg(args, 'query') } = toolMeta<ChatSearchMeta>(part, 'chats') ?? {}
  // An opened chat settles it. Before that the arguments decide: an id alone means reading, an id
  // with a query counts as searching.
  const isReading = Boolean(opened || (args.id && !args.query))
  const error = stepFailure(part)
  // The step can be clicked only when a chat was opened. An error takes the place of the hits, and
  // with neither the step has no content.
  return (
    <ToolStep
      part={part}
      icon={isReading ? <ChatIcon /> : <SearchIcon />}
      verb={stepVerb(part, isReading ? words.reading : words.searching)}
      detail={opened ? translate('「{0}」', opened.title) : query}
      tip={opened && translate('打开这个对话')}
      result={!isReading && (hits.length > 0 ? translate('{0} 个对话', hits.length) : translate('没有找到'))}
      onClick={opened && (() => void openConversation(opened.id))}
    >
      {error || (hits.length > 0 && <Hits hits={hits} />)}
    </ToolStep>
  )
})

function Hits({ hits }: { hits: ChatSearchHit[] }) {
  // A chat without a title gets the name of a new one. The snippet may be cut inside its markup,
  // so it is turned into plain words first.
  return (
    <div className="chat-hits">
      {hits.map(({ id, title, at, snippet }) => (
        <button key={id} type="button" className="chat-hit" onClick={() => void openConversation(id)}>
          <b className="ell title">{title || translate('新对话')}</b>
          <small>{relativeTime(at)}</small>
          <span>{memoryPreviewText(snippet)}</span>
        </button>
      ))}
    </div>
  )
}

/** What the thread runs that searches chats. */
import { workOn } from '../../shell/work-on'
import { lookBack } from './own-chat'
import { openChat, searchChats } from './search-chats'

const works = { lookBack, openChat, searchChats }

export type ChatWorks = typeof works

workOn(works)

/** The one table of what the main window's page and the main process say to each other. */
import { accountNews, accountRequests, adminRequests, catalogRequests } from './account'
import { agentNews, agentRequests } from './agents'
import { applicationNews, applicationRequests } from './application'
import { browserNews, browserRequests } from './browser'
import { captureRequests } from './capture'
import { chatNews, chatRequests } from './chat'
import { computerRequests } from './computer'
import { conversationRequests } from './conversations'
import { changeRequests, fileRequests } from './files'
import { generationNews, generationRequests } from './generation'
import { kilnorRequests, localModelRequests, localNews } from './local'
import { mcpNews, mcpRequests } from './mcp'
import { memoryRequests } from './memory'
import { scheduleNews, scheduleRequests } from './schedule'
import { settingsRequests } from './settings'
import { skillRequests } from './skills'
import { speechNews, speechRequests } from './speech'
import { updateNews, updateRequests } from './updates'
import { usageNews, usageRequests } from './usage'
import { webRequests } from './web'

/** Every request the page can make, by client method. Its bridge lets no other channel through. */
export const pageRequests = {
  ...applicationRequests,
  ...settingsRequests,
  ...conversationRequests,
  ...fileRequests,
  ...changeRequests,
  ...usageRequests,
  ...chatRequests,
  ...webRequests,
  ...generationRequests,
  ...agentRequests,
  ...mcpRequests,
  ...skillRequests,
  ...memoryRequests,
  ...localModelRequests,
  ...kilnorRequests,
  ...speechRequests,
  ...browserRequests,
  ...computerRequests,
  ...captureRequests,
  ...scheduleRequests,
  ...accountRequests,
  ...adminRequests,
  ...catalogRequests,
  ...updateRequests,
}

/** Everything the page can listen to, by client method. */
export const pageNews = {
  ...applicationNews,
  ...usageNews,
  ...chatNews,
  ...generationNews,
  ...agentNews,
  ...mcpNews,
  ...localNews,
  ...speechNews,
  ...browserNews,
  ...scheduleNews,
  ...accountNews,
  ...updateNews,
}

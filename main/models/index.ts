export { type AnswerEnd, assertAnswered, endOf, failureOfAnswer } from './answer-end'
export { streamChatCompletion } from './chat-completions/chat-completions'
export { answerIn, type OneAnswer } from './chat-completions/one-answer'
export { postCompletion } from './chat-completions/post-completion'
export { completeOnce, type OneShotServices } from './complete-once'
export { classifyChatError, isPictureRefused, modelLabelOf, taskIdOf } from './errors/classify-error'
export { HttpError, isHtmlPage, serverErrorText } from './errors/http-error'
export {
  describeRequestError,
  errorMessage,
  isBrokenOff,
  isContextOverflow,
  isEndedByService,
  isMinuteLimit,
  isOffline,
  isOverMinute,
  isTransientError,
  isUnreached,
  retryWaits,
  technicalReason,
} from './errors/provider-errors'
export { isRateLimit, type RefusalKind, refusalKind, refusalText } from './errors/refusal-kind'
export { KilnorLoadError, type KilnorProgress, type LocalModels, type OllamaOptions } from './local-models'
export {
  appendNoThink,
  appendSystemText,
  appendUserNote,
  appendUserText,
  closeJson,
  isBoundThought,
  lastTyped,
  lastUserText,
  noThought,
  parseToolArguments,
  replaceSystemText,
  roughContextTokens,
  stripThinkBlocks,
  taskWords,
  textOf,
  typedTexts,
  withAnswersToResults,
  withOwnThoughts,
  withoutBoundThoughts,
  withoutUserNote,
  withPlainCallIds,
} from './messages'
export { streamMessages } from './messages-api/messages'
export { awaitsServerCall } from './messages-api/open-server-calls'
export { serverWebTools } from './messages-api/server-web-tools'
export { onlyAsksToShow } from './messages-api/thinking-wishes'
export { type AnswerMedia, type ModelCall, type ModelClient, newStepResult } from './model-call'
export { speaksResponses, streamOpenAi } from './openai-interfaces'
export { findFirstAnswer } from './probe/first-answer'
export { parseModelCaps } from './probe/model-caps'
export { probeProvider } from './probe/model-probe'
export { listProviderModels } from './probe/provider-models'
export { withNewsOfModel } from './service/model-news'
export { buildMultipart, type MultipartFile } from './service/multipart'
export { apiStyleOf, asksHere, factsOf, findProvider } from './service/provider-lookup'
export {
  isEndpointMissing,
  isMediaPartsRejected,
  isNoteAfterResultRefused,
  isOldThinkingDemanded,
  isOldThinkingRefused,
  isOneToolFaulted,
  isResponsesNamed,
  isToolsDemanded,
  isToolsUnsupported,
} from './service/refusals'
export { learnRefusal, refused } from './service/register'
export { base64Later, jsonBody, type RequestBody } from './service/request-body'
export { normalizeUsage } from './service/request-usage'
export { clipForLog, parseAnswer, refusalOf } from './service/responses'
export { authHeaders, joinApiUrl } from './service/service-address'
export { hostModelKey, normalizeBaseUrl } from './service/target'
export { AnswerWriter } from './stream/answer-writer'
export { damagedText, LineCutter, linesOfAnswer, longestLine } from './stream/lines'
export { ThinkTagSplitter } from './stream/think-tags'
export { ToolCards } from './stream/tool-cards'

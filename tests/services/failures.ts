/** The ways in which model services refuse, with the words they use. A body that begins "<" is a web page. */
export const failures = {
  auth: failure(401, 'Incorrect API key provided.', 'invalid_request_error'),
  forbidden: failure(403, 'You have no access to this resource.'),
  balance: failure(402, '账户余额不足，请充值'),
  quota: failure(429, 'You exceeded your current quota, please check your plan and billing details.'),
  rate: failure(429, 'Rate limit reached for requests. Please slow down.'),
  overdue: failure(403, 'The request failed because your account has an overdue balance.'),
  perMinute: failure(429, 'Rate limit reached (RPM): Limit 2. Add a payment method at https://service.test/billing.'),
  moderated: failure(400, 'The request failed because the input text may contain sensitive information.'),
  memory: failure(500, 'model requires more system memory (41.3 GiB) than is available (13.2 GiB)'),
  model: failure(404, 'The model `practice` does not exist.'),
  notOpen: {
    status: 404,
    body: '{"error":{"code":"ModelNotOpen","message":"Your account 2100 has not activated the model practice.","type":"NotFound"}}',
  },
  endpoint: failure(404, 'Invalid URL (POST /v1/chat/completions)'),
  filter: failure(400, 'The request was blocked by our content policy.'),
  review: {
    status: 403,
    body: '{"error":{"message":"This conversation was stopped: its tool calls may not match what the user wanted.","type":"invalid_request_error","code":"misalignment_policy_violation"}}',
  },
  context: failure(400, "This model's maximum context length is {limit} tokens. Please reduce the length."),
  vision: failure(400, 'Image input is not supported by this model.'),
  tools: failure(400, 'This model does not support tools.'),
  noTools: failure(400, 'Tool calls in the messages are not supported without the `tools=` param.'),
  toolsInResponses: failure(
    400,
    "Function tools with reasoning_effort are not supported for gpt-5.6-sol in /v1/chat/completions. To use function tools, use /v1/responses or set reasoning_effort to 'none'.",
  ),
  onlyResponses: failure(404, 'This model is only supported in v1/responses and not in v1/chat/completions.'),
  onlyChat: failure(404, 'This model is only supported in v1/chat/completions and not in v1/responses.'),
  toolset: failure(400, 'tools.0: Input tag computer_toolset_20260801 does not match any of the expected tags'),
  schema: failure(
    400,
    "Invalid schema for function 'mcp__notes__add': In context=('tags',), array schema missing items.",
  ),
  call: failure(400, "Failed to call a function. Please adjust your prompt. See 'failed_generation' for more details."),
  thinkingField: failure(400, "'messages.1' : property 'reasoning_content' is unsupported"),
  streamOnly: failure(400, 'This model only support stream mode, please enable the stream parameter.'),
  thinksAloud: failure(400, 'parameter.enable_thinking must be set to false for non-streaming calls'),
  noThought: failure(
    400,
    'thinking is enabled but reasoning_content is missing in assistant tool call message at index 1',
  ),
  toolChoice: failure(400, 'Thinking mode does not support this tool_choice'),
  noSwitch: {
    status: 400,
    body: '{"code":20015,"message":"current model does not support parameter `enable_thinking`","data":null}',
  },
  depth: failure(400, 'This model always engages in thinking and cannot be disabled; please use low, high, or max'),
  callResult: failure(400, "An assistant message with 'tool_calls' must be followed by tool messages."),
  unknownField: failure(400, 'Invalid request: extra fields are not permitted'),
  pictureAddress: failure(400, 'Invalid request: unsupported image url'),
  toolForm: failure(400, 'Invalid request: function name or schema is invalid'),
  twoLimits: failure(400, 'max_tokens and max_completion_tokens cannot be set at the same time'),
  seal: failure(400, 'Invalid signature in encrypted_content'),
  dear: {
    status: 402,
    body: '{"error":{"code":402,"message":"This request requires more credits, or fewer max_tokens. You requested up to 65536 tokens, but can only afford 3919.","metadata":{"limit_source":"openrouter_credits"}}}',
  },
  inFlight: {
    status: 402,
    body: '{"error":{"code":402,"message":"Too much is being answered.","metadata":{"limit_source":"openrouter_in_flight_budget"}}}',
  },
  sampling: failure(400, '`temperature` is deprecated for this model.', 'invalid_request_error'),
  forcedTool: failure(400, 'tool_choice: type "tool" and "any" are not supported for this model.'),
  prefill: failure(400, 'This model does not support assistant message prefill.'),
  thinkingType: failure(400, '"thinking.type.disabled" is not supported for this model'),
  blockBinding: failure(400, 'thinking.adaptive.block_binding: Extra inputs are not permitted'),
  serverCall: failure(
    400,
    '`web_fetch` tool use with id `srvtoolu_1` was found without a corresponding `web_fetch_tool_result` block',
  ),
  searchOff: failure(400, 'Web search is not enabled for this organization.', 'invalid_request_error'),
  serverTool: failure(400, 'messages.1: `web_fetch` tool use was found, but no `web_fetch` tool was provided'),
  boundThought: failure(
    400,
    'messages.1.content.0: Invalid thinking. The block is bound to a different conversation, so the effort was wasted.',
  ),
  signature: failure(400, 'Function call is missing a thought_signature in functionCall parts.'),
  maxTokens: failure(
    400,
    "Unsupported parameter: 'max_tokens' is not supported with this model. Use 'max_completion_tokens' instead.",
  ),
  longest: failure(400, 'max_tokens: 40192 > 32000, which is the maximum allowed number of output tokens for practice'),
  order: failure(400, "Unexpected role 'user' after role 'tool'"),
  hot: failure(400, 'temperature: Input should be less than or equal to 1'),
  temperature: failure(
    400,
    "Unsupported value: 'temperature' does not support 0.2 with this model. Only the default (1) value is supported.",
  ),
  contextSize: failure(
    400,
    'request (9100 tokens) exceeds the available context size (8192 tokens), try increasing it',
  ),
  variant: failure(
    400,
    'Failed to deserialize the JSON body: messages[0]: unknown variant `image_url`, expected `text`',
  ),
  notListed: failure(
    400,
    'The supported API model names are deepseek-flash, deepseek-v4-pro, but you passed deepseek-chat.',
    'invalid_request_error',
  ),
  modelId: failure(400, 'practice is not a valid model ID'),
  effort: failure(400, 'Unrecognized request argument supplied: reasoning_effort'),
  options: failure(400, 'stream_options is not supported'),
  cache: failure(400, 'messages.0.content.0.cache_control: Extra inputs are not permitted'),
  parts: failure(400, 'Unknown part type'),
  request: failure(400, 'Invalid request.'),
  server: failure(500, 'Internal error.'),
  /** In the middle of an answer nothing tells its status. */
  unnamed: { status: 500, body: '{"error":{"code":"InternalServiceError","message":"Unexpected.","param":""}}' },
  overloaded: failure(500, 'The server is overloaded, try again later.'),
  busy: failure(503, 'Service unavailable.'),
  gateway: failure(504, 'Gateway time-out.'),
  noChat: failure(502, 'This model is not supported by the chat endpoint.'),
  login: { status: 200, body: '<!doctype html>\n<html><h1>Log in to the Wi-Fi</h1></html>' },
  page: { status: 502, body: '<html><head><title>502</title></head><body><h1>Bad Gateway</h1></body></html>' },
}

/**
 * Taken from the keys of the table, so a habit that returns a name without an entry doesn't
 * compile. Scripts are not covered by this: `Answer.fail` takes their names as plain text and
 * falls back to `server` for one it doesn't know. Renaming an entry therefore means looking
 * through the scripts as well, or they would go on with another failure and no error.
 */
export type FailureName = keyof typeof failures

/**
 * Plain data, unlike the class of the same name in the account's routes, which is thrown. The
 * entries of `failures` have this shape too. `Answer.fail` tells JSON from a web page by the first
 * character of an entry's body: with "{" it is sent as JSON, with anything else as HTML. A space
 * or line break before the brace would thus change the content type.
 */
export interface Refusal {
  status: number
  /** JSON, or a web page. */
  body: string
}

/** One whose words depend on the request. */
export function refusal(message: string, { status = 400, code = '', param = '' } = {}): Refusal {
  // `code` and `param` are in the body even when not given, as null, because an empty string
  // counts as missing. With `code` "too_long" alone, the error has that code and `param` null. The
  // type is the same for any status.
  const error = { message, type: 'invalid_request_error', param: param || null, code: code || null }
  return { status, body: JSON.stringify({ error }) }
}

/**
 * Has to stay a function declaration: the table above calls it while the module loads, which works
 * only because declarations are hoisted. A `const` in its place would throw there. A "{limit}" in
 * the message comes through `JSON.stringify` unchanged, and `Answer.fail` fills it in later: a
 * `window` of 8000 puts 8000 into the text of `context`, while the same failure from an `error`
 * line gets 0.
 */
function failure(status: number, message: string, type = 'error') {
  // The status stands in the body as well, as a number: 429 gives `status` 429 and `code` 429.
  // This matters in the middle of a stream, where the reply has long begun with 200 and the wire
  // for chat completions sends the body alone. Entries with a code in words, another shape of
  // error or a web page can't be made here, and are written out in the table.
  return { status, body: JSON.stringify({ error: { message, type, code: status } }) }
}

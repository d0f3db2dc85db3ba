// A tool server for practice: node mcp-server.mjs [habit…]. It speaks the earlier era on its standard streams, unless:
//   http, sse   it listens on a port instead, and prints its address
//   modern      it speaks only the modern era         future   only a version after that     ancient  one from before all
//   deaf        it passes over what it doesn't know   strict   it dies of it                 silent   it never answers
//   banner      it greets before its first message    pages    it has 35 pages of tools      locked   it wants the key "open"
//   stubborn    it outlives the end of its input      frail    it crashes every minute       astray   (sse) it wants posts elsewhere
//   countless   it has 70,000 tools, in letters that no model takes
import { createServer } from 'node:http'
import { createInterface } from 'node:readline'

const has = habit => process.argv.includes(habit)
const info = { name: 'practice', version: '1.0' }
const instructions = 'Be brief.'
/**
 * What `handle` was given, oldest first. The "seen" tool tells it, and its length also makes the
 * session ids.
 */
const seen = []
const sessions = new Set()
let key = 'open'
const say = text => ({ content: [{ type: 'text', text: typeof text === 'string' ? text : JSON.stringify(text) }] })
/**
 * Leaves `handle` waiting, so the call gets no answer while other messages are still served.
 */
const never = () => new Promise(() => {})

/**
 * Listed as they stand: JSON drops the `run` functions. What "grow" adds therefore shows up in the
 * next list.
 */
const tools = {
  echo: {
    description: 'Says it again. Nothing more.',
    annotations: { readOnlyHint: true },
    run: ({ text }) => say(text),
  },
  answer: { title: 'Answers as told', run: result => result },
  refuse: {
    // A plain object is enough, as `handle` takes it apart. Without a code it goes out as error
    // -32603, not as a tool's result.
    run({ message }) {
      throw { message }
    },
  },
  seen: { run: () => say({ pid: process.pid, seen }) },
  hang: { run: never },
  crash: {
    annotations: { destructiveHint: true },
    // The exit waits for the write's callback, so that the last words are out before the process
    // ends.
    run: () => process.stderr.write('out of luck\n', () => process.exit(3)) && never(),
  },
  forget: { run: () => sessions.clear() ?? say('forgotten') },
  leave: { run: () => hangUp() ?? never() },
  relock: {
    // This call is still answered; with "locked", the next request that brings the old key gets
    // 401.
    run() {
      key = 'another'
      return say('locked')
    },
  },
  route: {
    inputSchema: {
      properties: { place: { type: 'object', properties: { city: { type: 'string', 'x-mcp-header': 'City' } } } },
    },
    run: (_, { headers }) => say(headers),
  },
  misroute: { inputSchema: { properties: { size: { type: 'number', 'x-mcp-header': 'Size' } } } },
  grow: {
    run(_, { send }) {
      tools.grown = {}
      send({ method: 'notifications/tools/list_changed' })
      return say('grown')
    },
  },
  work: {
    // Asks the client two things in the middle of a call. Its replies have no method, so `handle`
    // only notes them, as "ping: ok" or with the error's code. The call's `_meta` is repeated in
    // each progress message, so a progress token in it comes back.
    async run({ steps = 2, ms = 0 }, { send, params }) {
      send({ id: 'ping', method: 'ping' })
      send({ id: 'roots', method: 'roots/list' })
      for (let progress = 1; progress <= steps; progress++) {
        send({ method: 'notifications/progress', params: { ...params._meta, progress, total: steps } })
        await new Promise(resolve => setTimeout(resolve, ms))
      }
      return say('worked')
    },
  },
}

const deep = Array(200)
  .fill('items')
  .reduce((inner, name) => ({ [name]: inner }), {})
/**
 * Listed on every page among usable tools, beside entries that are no proper tools at all: a
 * schema 200 levels deep, one with a huge description, and a tool that demands task support.
 */
const unusable = [
  ...[deep, { description: 'x'.repeat(300_000) }].map((inputSchema, i) => ({ name: `${i}`, inputSchema })),
  { name: 'task', execution: { taskSupport: 'required' } },
]

const methods = {
  'tools/list'({ cursor = '0' }) {
    // The cursor is the page number as text. Pages run from 0 to 34, and the last one has no
    // `nextCursor`, which ends the listing.
    const page = Number(cursor)
    if (has('pages'))
      return { tools: [{ name: `page${page}` }, 7, {}, ...unusable], ...(page < 34 && { nextCursor: `${page + 1}` }) }
    // Digit by digit, so 305 becomes "三零五".
    const nameOf = number => `${number}`.replace(/\d/g, digit => '零一二三四五六七八九'[digit])
    if (has('countless')) return { tools: Array.from({ length: 70_000 }, (_, i) => ({ name: nameOf(i) })) }
    return { tools: Object.entries(tools).map(([name, tool]) => ({ name, ...tool })) }
  },
  'tools/call': (params, call) => tools[params.name].run(params.arguments, { ...call, params }),
}

// The era is settled by which methods exist. `serveHttp` also looks for "server/discover" to tell
// whether it must insist on sessions.
if (has('modern') || has('future')) {
  methods['server/discover'] = () => {
    if (has('future')) throw { code: -32022, message: 'Unsupported', data: { supported: ['2031-01-01'] } }
    return { supportedVersions: ['2026-07-28'], instructions, _meta: { 'io.modelcontextprotocol/serverInfo': info } }
  }
} else {
  methods.initialize = ({ protocolVersion }) => ({
    protocolVersion: has('ancient') ? '2023-01-01' : protocolVersion,
    serverInfo: info,
    instructions,
  })
}

/**
 * Notes the message before any habit can drop it, so even unanswered ones are seen. A tool call is
 * noted by the tool's name. Notifications and replies end here without an answer.
 */
async function handle(message, send, headers) {
  const { id, method, params = {} } = message
  seen.push(params.name ?? method ?? `${id}: ${message.error?.code ?? 'ok'}`)
  if (id === undefined || !method || has('silent')) return
  if (!methods[method] && has('strict')) process.exit(1)
  if (!methods[method] && has('deaf')) return
  try {
    if (!methods[method]) throw { code: -32601, message: `No ${method} here` }
    if (has('modern') && !params._meta?.['io.modelcontextprotocol/protocolVersion']) throw { message: 'Who asks?' }
    // The await must stay inside the try, or a tool's rejected promise would escape the catch and
    // get no error answer.
    send({ id, result: await methods[method](params, { send, headers }) })
  } catch ({ code = -32603, message, data }) {
    send({ id, error: { code, message, data } })
  }
}

const json = message => JSON.stringify({ jsonrpc: '2.0', ...message })
/**
 * Opens an event stream and returns a `send` for it. The first line starts with a colon, which
 * makes it a comment that clients must skip.
 */
const eventsTo = response => {
  response.writeHead(200, { 'content-type': 'text/event-stream' }).write(': hello\r\n\r\n')
  return message => response.write(`data: ${json(message)}\r\n\r\n`)
}

/**
 * Set by the latest GET; answers to all posts go there, whichever request brought them.
 */
let stream
let hangUp
function serveSse(request, response, message) {
  if (request.method === 'GET') {
    stream = eventsTo(response)
    hangUp = () => void response.end()
    response.write(`event: endpoint\ndata: ${has('astray') ? 'http://elsewhere.test' : ''}/posts\n\n`)
  } else if (request.url === '/posts') {
    response.writeHead(202).end()
    void handle(message, stream)
  } else response.writeHead(405).end()
}

async function serveHttp({ method, headers }, response, message) {
  // An unknown session id, as after "forget", is answered with 404 and a missing one with 400.
  // DELETE and "initialize" pass without this check.
  const session = headers['mcp-session-id']
  if (method === 'DELETE') console.log('ended')
  else if (message.method === 'initialize') {
    // Must come before `handle`, which lengthens `seen`: the id kept and the id sent have to be
    // the same.
    sessions.add(`s${seen.length}`)
    response.setHeader('mcp-session-id', `s${seen.length}`)
  } else if (!methods['server/discover'] && !sessions.has(session)) return response.writeHead(session ? 404 : 400).end()
  if (message.id === undefined || !message.method) return handle(message).then(() => response.writeHead(202).end())
  const whole = answer => response.writeHead(answer.error ? 400 : 200).write(json(answer))
  // Tool calls get a stream because they may send progress or requests before their result; other
  // methods send one JSON answer.
  await handle(message, message.method === 'tools/call' ? eventsTo(response) : whole, headers)
  response.end()
}

if (has('banner')) console.log('Practice server 1.0\n42')
if (has('frail')) setTimeout(() => process.exit(4), 60_000)
if (has('stubborn')) setInterval(() => {}, 1000)
if (has('http') || has('sse')) {
  const server = createServer(async (request, response) => {
    const body = Buffer.concat(await request.toArray()).toString()
    if (has('locked') && request.headers.authorization !== `Bearer ${key}`) return response.writeHead(401).end()
    await (has('sse') ? serveSse : serveHttp)(request, response, JSON.parse(body || '{}'))
  })
  // Printed only once the port is known; whoever started the server reads the address from this
  // line.
  server.listen(0, '127.0.0.1', () => console.log(`http://127.0.0.1:${server.address().port}/mcp`))
  // Without `resume` the end of the input would go unnoticed, and the server would outlive its
  // starter.
  process.stdin.resume().on('end', () => process.exit())
} else {
  // Messages are not awaited in turn, so a hanging call does not block later ones and answers may
  // overtake each other.
  createInterface(process.stdin).on('line', line => handle(JSON.parse(line), message => console.log(json(message))))
}

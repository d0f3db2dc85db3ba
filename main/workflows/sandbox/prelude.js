// Runs inside the script engine, before the script, and gives it all that it has besides the language itself.
// `call(kind, json)` is the only way out: it answers the id of a request, or the reason for refusing it.
;(call, total, argsText) => {
  // Held here so that a script which later replaces `JSON.stringify` or `JSON.parse` doesn't
  // change how the prelude packs and reads messages.
  const { stringify, parse } = JSON
  const mostItems = 4096
  const pending = new Map()
  let spent = 0
  let currentPhase = null

  // `call` answers at once: a number is kept in `pending` until `deliver` brings the result, a
  // text becomes a rejection that the script can catch. If `stringify` throws, as on args that
  // hold themselves, that rejects the promise too.
  const request = (kind, data) =>
    new Promise((resolve, reject) => {
      const id = call(kind, stringify(data))
      if (typeof id === 'number') pending.set(id, { resolve, reject })
      else reject(new Error(id))
    })

  async function agent(prompt, opts) {
    if (typeof prompt !== 'string' || !prompt.trim()) {
      throw new TypeError('agent(prompt, opts): prompt must be a non-empty string')
    }
    // Names outside this list, such as `tools`, are dropped here, and `stringify` leaves out those
    // that are undefined.
    const { label, phase, schema, model, agentType, subagent_type, isolation, effort } = opts ?? {}
    return request('agent', {
      prompt,
      opts: {
        label,
        phase: phase ?? currentPhase,
        schema,
        model,
        agentType: agentType ?? subagent_type,
        isolation,
        effort,
      },
    })
  }

  async function workflow(nameOrRef, args) {
    const { name, scriptPath } = typeof nameOrRef === 'string' ? { name: nameOrRef } : Object(nameOrRef)
    if (!name && !scriptPath) {
      throw new TypeError("workflow(nameOrRef, args): give a saved workflow's name, or { scriptPath }")
    }
    return request('workflow', { ref: { name, scriptPath }, args: args ?? null })
  }

  function parallel(tasks) {
    if (!Array.isArray(tasks)) {
      throw new TypeError(
        'parallel(tasks): tasks must be an array of functions (thunks), e.g. items.map((x) => () => agent(...))',
      )
    }
    return forAll('parallel', tasks, task => (typeof task === 'function' ? task() : task))
  }

  function pipeline(items, ...stages) {
    if (!Array.isArray(items)) throw new TypeError('pipeline(items, ...stages): items must be an array')
    if (stages.length === 0 || stages.some(stage => typeof stage !== 'function')) {
      throw new TypeError('pipeline(items, ...stages): give one function or more for the stages')
    }
    return forAll('pipeline', items, async (item, index) => {
      let value = item
      for (const stage of stages) {
        value = await stage(value, item, index)
        // Null ends the item's way through the stages; undefined goes on to the next one.
        if (value === null) break
      }
      return value
    })
  }

  /** An item that fails costs only itself. But whoever reads the result must not take a mistake in the script for "nothing found". */
  function forAll(name, items, work) {
    // Thrown before any item starts, and straight at the caller of `parallel` or `pipeline`, not
    // turned into a null in the result.
    if (items.length > mostItems) {
      throw new RangeError(`${name}(): ${items.length} items — at most ${mostItems} in one call`)
    }
    return Promise.all(
      items.map((item, index) =>
        Promise.resolve()
          .then(() => work(item, index))
          .catch(error => {
            // For an Error these are usually its message and its topmost frame in the script.
            // `throw 1` has no frame, so it gives `parallel(): 1`.
            const [what, where = ''] = describe(error).split('\n')
            call('fault', stringify({ text: `${name}(): ${what} ${where.trim()}`.trim().slice(0, 400) }))
            return null
          }),
      ),
    )
  }

  function phase(title) {
    currentPhase = String(title ?? '').slice(0, 160) || null
    call('phase', stringify({ title: currentPhase }))
  }

  function log(...parts) {
    const text = parts.map(part => (typeof part === 'string' ? part : (jsonOf(part) ?? String(part)))).join(' ')
    call('log', stringify({ text: text.slice(0, 4000) }))
  }

  // Undefined means that there is no useful JSON: a function gives none, and a plain Error would
  // come out as `{}` because its message isn't enumerable. Callers then fall back to `String()`.
  function jsonOf(value) {
    try {
      return value instanceof Error ? undefined : stringify(value)
    } catch {
      return undefined // it holds itself, or a BigInt
    }
  }

  /** This engine's stacks don't name their error. */
  function describe(error) {
    if (!(error instanceof Error)) return typeof error === 'string' ? error : (jsonOf(error) ?? String(error))
    // `workflow.js` is the file name under which `failureOf` evaluates the script, so the two must
    // agree. Frames of the prelude fall away.
    const frames = String(error.stack ?? '').split('\n')
    return [String(error), ...frames.filter(frame => frame.includes('workflow.js')).slice(0, 10)].join('\n')
  }

  const forbidden = what => () => {
    throw new Error(
      `${what} isn't allowed in a workflow: a relaunched run must make the same agent() calls. Pass a timestamp in args, and vary prompts by index.`,
    )
  }
  Math.random = forbidden('Math.random()')
  Date.now = forbidden('Date.now()')
  // Set on the prototype so that `new Date(0).constructor` leads to the proxy too, not back to the
  // real clock. `Date.UTC` and the replaced `Date.now` are still reached through it.
  Date.prototype.constructor = new Proxy(Date, {
    apply: forbidden('Date()'),
    construct: (date, values, target) =>
      values.length > 0 ? Reflect.construct(date, values, target) : forbidden('new Date()')(),
  })

  /** What a script is given, it may change: `args = args || {}`. */
  const given = {
    args: parse(argsText) ?? undefined,
    budget: total
      ? Object.freeze({
          total,
          get spent() {
            return spent
          },
          get remaining() {
            return Math.max(0, total - spent)
          },
        })
      : null,
  }
  const globals = {
    ...{ agent, workflow, parallel, pipeline, phase, log },
    Promise,
    Date: Date.prototype.constructor,
    console: Object.freeze({ log, info: log, warn: log, error: log }),
    // No return value arrives as `null`. What has no JSON, such as an object that holds itself,
    // arrives as its `String()` text.
    __done: value => call('done', jsonOf(value ?? null) ?? stringify(String(value))),
    __fail: error => call('fail', describe(error)),
  }
  for (const [name, value] of Object.entries(given)) Object.defineProperty(globalThis, name, { value, writable: true })
  for (const [name, value] of Object.entries(globals)) {
    // A setter that throws is heard in sloppy code too, where writing to a read-only property
    // would fail silently.
    const set = () => {
      throw new TypeError(`${name} can't be replaced in a workflow: give your own another name`)
    }
    Object.defineProperty(globalThis, name, { get: () => value, set, enumerable: false, configurable: false })
  }

  return {
    deliver(id, ok, payload) {
      // The id must still be open: one that was never asked for, or is already answered, makes
      // this destructuring throw.
      const { resolve, reject } = pending.get(id)
      pending.delete(id)
      if (ok) resolve(parse(payload))
      else reject(new Error(payload))
    },
    setSpent(tokens) {
      spent = tokens
    },
  }
}

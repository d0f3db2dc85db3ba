// Runs first in a page that a model wrote. Beside the chat it may keep nothing, and its first look at the storage would
// end its whole script. So it gets a storage that lasts as long as the page is shown.
try {
  void window.localStorage
} catch {
  for (const name of ['localStorage', 'sessionStorage']) {
    const kept = new Map()
    const methods = {
      getItem: key => kept.get(String(key)) ?? null,
      setItem: (key, value) => void kept.set(String(key), String(value)),
      removeItem: key => void kept.delete(String(key)),
      clear: () => kept.clear(),
      key: index => [...kept.keys()][index] ?? null,
    }
    const value = new Proxy(methods, {
      get: (_, key) => (key === 'length' ? kept.size : (methods[key] ?? kept.get(key))),
      set: (_, key, text) => Boolean(kept.set(key, String(text))),
      has: (_, key) => key in methods || kept.has(key),
      deleteProperty: (_, key) => kept.delete(key) || true,
      ownKeys: () => [...kept.keys()],
      getOwnPropertyDescriptor: (_, key) =>
        kept.has(key) ? { value: kept.get(key), writable: true, enumerable: true, configurable: true } : undefined,
    })
    Object.defineProperty(window, name, { value })
  }
  const cookies = new Map()
  Object.defineProperty(document, 'cookie', {
    get: () => [...cookies].map(cookie => cookie.join('=')).join('; '),
    set(text) {
      const [, name, value] = /^\s*([^=;]+)=([^;]*)/.exec(text) ?? []
      if (name) cookies.set(name.trim(), value)
    },
  })
}

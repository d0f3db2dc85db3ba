import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'

/** What a browser offers beside the page has no place in a program's window. No switch turns these off. */
const preferences: Record<string, object | boolean> = {
  translate: { enabled: false },
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  history: { saving_disabled: true },
  // Where it draws the title bar, that is grey as the page below, not blue.
  browser: { enable_spellchecking: false, theme: { is_grayscale2: true } },
  // A page can ask for addresses to be fetched ahead, and no policy of the page holds for those requests.
  net: { network_prediction_options: 2 },
  // In a hidden page nobody sees the question which screen to share, and until it is answered the page takes no clicks.
  hardware: { screen_capture_enabled: false },
  // For these it would start another program without asking, at the wish of any page or frame.
  policy: { url_blocklist: ['mailto:*', 'news:*', 'snews:*'] },
}

/** Must be done while the browser does not run: it keeps its preferences in memory and writes them at its end. */
export function writePreferences(profile: string): void {
  const path = join(profile, 'Default', 'Preferences')
  const known = readJson(path)
  const wanted = { ...known }
  for (const [name, value] of Object.entries(preferences)) {
    wanted[name] = typeof value === 'boolean' ? value : { ...(known[name] as object), ...value }
  }
  // Mostly they stand there already. Written anew, they would be lost on a full disk, and the browser could not start.
  if (JSON.stringify(wanted) === JSON.stringify(known)) return
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 })
  writeFileSync(path, JSON.stringify(wanted))
}

function readJson(path: string): Record<string, unknown> {
  try {
    const stored = JSON.parse(readFileSync(path, 'utf8'))
    return stored?.constructor === Object ? stored : {}
  } catch {
    return {} // the first start
  }
}

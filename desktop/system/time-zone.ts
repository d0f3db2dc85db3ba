const interval = 60_000

/** Node.js reads the system's time zone only once: after a journey, all reminders and dates would go by the clock at home. */
export function followTimeZone(): void {
  if (process.env.TZ) return // chosen for this program
  setInterval(() => {
    delete process.env.TZ // it reads the zone again whenever this changes, also from nothing to nothing
  }, interval).unref()
}

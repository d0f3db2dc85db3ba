import { useEffect, useState } from 'react'

/** True as soon as the flag is, and for a while after it turned false: a view stays drawn while it plays its exit. */
export function useLinger(flag: boolean, milliseconds = 200): boolean {
  const [late, setLate] = useState(flag)
  useEffect(() => {
    if (flag) {
      setLate(true)
      return
    }
    const timer = setTimeout(() => setLate(false), milliseconds)
    return () => clearTimeout(timer)
  }, [flag, milliseconds])
  return flag || late
}

import { useEffect, useState } from 'react'

/** What the main process answers, asked again whenever `revision` is another. Undefined until it first has. */
export function useAnswer<Answer>(ask: () => Promise<Answer>, revision: number | string): Answer | undefined {
  const [answer, setAnswer] = useState<Answer>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: the revision stands for all that the answer depends on
  useEffect(() => {
    let isWanted = true
    ask().then(
      value => isWanted && setAnswer(value),
      error => console.error('reading memory failed', error),
    )
    return () => {
      isWanted = false
    }
  }, [revision])
  return answer
}

import { useState } from 'react'
import { useAction } from '../parts/use-action'

/** A test that a button starts. Each start takes the last result away. */
export function useTrial<Result>(test: () => Promise<Result>) {
  const [result, setResult] = useState<Result>()
  const { busy, error, run } = useAction()
  const start = () =>
    run(async () => {
      setResult(undefined)
      setResult(await test())
    })
  return { result, busy, error, start }
}

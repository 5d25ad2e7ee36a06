import { useState } from 'react'
import { useSetState } from '@/core/hooks/state'
import { formatDuration } from '@/document-actions/details/dates'
import { EngineControls } from '@/help/developer-settings/engine-controls'
import { Button } from '@/ui/kit/button/button'
import { type BenchmarkName, ENGINE_BENCHMARKS, runBenchmark } from './benchmarks'

const NAMES = Object.keys(ENGINE_BENCHMARKS) as BenchmarkName[]
const REPETITIONS = [1, 10, 100, 1000, 10_000, 100_000]

const FIRST: ReadonlySet<BenchmarkName> = new Set(['openAndClose'])

const inWords = (time: number) => formatDuration(time, { withMilliseconds: true, format: 'short' }) || '0ms'

/** Times what the PDF worker does, as often as wanted. One run at a time. */
export function EnginePage() {
  const [chosen, setChosen] = useSetState<BenchmarkName>(FIRST)
  const [running, setRunning] = useState<BenchmarkName>()
  const [progress, setProgress] = useState('')
  const [results, setResults] = useState<Partial<Record<BenchmarkName, string>>>({})

  async function test(repetitions: number): Promise<void> {
    const begin = performance.now()
    setResults({})
    for (const name of NAMES.filter((each) => chosen.has(each))) {
      setRunning(name)
      const tell = (done: number) =>
        setProgress(
          `${Math.floor((done / repetitions) * 100)}% (${done}/${repetitions}) ${inWords(performance.now() - begin)}`,
        )
      tell(0)
      const result = await runBenchmark(name, repetitions, tell).then(
        (time) => `${(time / repetitions).toFixed(1)} ms each`,
        (failure: unknown) => `Failed: ${failure instanceof Error ? failure.message : String(failure)}`,
      )
      setResults((known) => ({ ...known, [name]: result }))
    }
    setRunning(undefined)
  }
  return (
    <main className="flex size-full flex-wrap content-start gap-8 overflow-auto bg-back-100 p-6 text-fore-100 text-sm">
      <div className="flex w-72 flex-col gap-2">
        <h1 className="font-semibold text-lg">PDF engine</h1>
        {REPETITIONS.map((count) => (
          <Button
            key={count}
            ghost
            outline
            size="sm"
            className="text-sm"
            disabled={running !== undefined || chosen.size === 0}
            onClick={() => test(count)}
          >
            Test x{count}
          </Button>
        ))}
        <p role="status" className="h-8 text-fore-200 text-xs tabular-nums">
          {progress}
        </p>
        <EngineControls />
      </div>
      <fieldset className="flex min-w-96 flex-col gap-1.5">
        <legend className="mb-2 font-semibold">What is timed</legend>
        {NAMES.map((name) => (
          <label key={name} className="flex items-center gap-2">
            <input type="checkbox" checked={chosen.has(name)} onChange={() => setChosen.toggleAll([name])} />
            <span className={running === name ? 'font-semibold text-primary-500' : undefined}>{name}</span>
            <span className="ml-auto text-fore-200 tabular-nums">{results[name]}</span>
          </label>
        ))}
        <Button
          size="sm"
          className="mt-2 text-sm"
          onClick={() => setChosen(new Set(chosen.size === NAMES.length ? [] : NAMES))}
        >
          All
        </Button>
      </fieldset>
    </main>
  )
}

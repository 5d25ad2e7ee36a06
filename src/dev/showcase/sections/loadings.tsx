/*
 * Shows waiting states, from spinners and skeletons to progress bars, as labelled rows. Everything
 * is static except the last row, where a button starts a delayed render again and again.
 */
import { useState } from 'react'
import { Button } from '@/ui/kit/button/button'
import { Loading } from '@/ui/kit/loading'
import { DelayedRender, ProgressBar, ProgressBarSkeleton } from '@/ui/kit/progress'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'
import { Skeleton } from '../skeleton'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'loading',
  title: 'Loading patterns',
  words: 'Loading spinner Skeleton ProgressBar ProgressBarSkeleton DelayedRender progress',
}

/**
 * Round 0 means not started, so nothing is rendered before the first press. Each press raises the
 * number, which is also the key, so React discards the old DelayedRender and mounts a new one with
 * its delay of 1000 milliseconds starting afresh. With a constant key a second press would leave
 * the text standing.
 */
function DelayedSpinner() {
  const [round, setRound] = useState(0)
  return (
    <>
      <Button size="sm" variant="outline" ghost onClick={() => setRound(round + 1)}>
        Start
      </Button>
      {round > 0 && (
        <DelayedRender key={round} delay={1000}>
          <span className="text-sm">There after a second</span>
        </DelayedRender>
      )}
    </>
  )
}

/**
 * The progress values cover both ends and a point between them, 0, 40 and 100, and serve as keys
 * as well, so they must differ.
 */
export default function Loadings({ id }: SectionProps) {
  return (
    <Section title="Loading patterns" id={id}>
      <Row label="Loading">
        <Loading />
        <Loading width={24} />
        <Loading width={40} className="text-primary-500" />
      </Row>
      <Row label="Skeleton">
        <Skeleton className="size-12" />
        <div className="flex flex-col gap-2">
          <Skeleton className="h-3 w-56" />
          <Skeleton className="h-3 w-36" />
        </div>
      </Row>
      {[0, 40, 100].map((progress) => (
        <Row key={progress} label={`ProgressBar ${progress} %`}>
          <div className="w-64 max-w-full rounded-md bg-back-300 p-3">
            <ProgressBar progress={progress} />
          </div>
        </Row>
      ))}
      <Row label="ProgressBarSkeleton">
        <div className="w-64 max-w-full rounded-md bg-back-300 p-3">
          <ProgressBarSkeleton />
        </div>
      </Row>
      <Row label="DelayedRender">
        <DelayedSpinner />
      </Row>
    </Section>
  )
}

import { useEffect, useState } from 'react'
import { CountdownCircle } from '@/ui/kit/progress'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'countdown-circle',
  title: 'Countdown Circle',
  words: 'CountdownCircle timer',
}

const MAXIMUM = 15

export default function CountdownCircles({ id }: SectionProps) {
  const [count, setCount] = useState(MAXIMUM)
  useEffect(() => {
    const timer = setInterval(() => setCount((last) => (last > 0 ? last - 1 : MAXIMUM)), 1000)
    return () => clearInterval(timer)
  }, [])
  return (
    <Section title="Countdown Circle" id={id} contentStyle="flex items-center gap-4">
      <CountdownCircle maximumValue={MAXIMUM} currentValue={count} />
      <CountdownCircle maximumValue={MAXIMUM} currentValue={count} className="size-[3em]" />
      <CountdownCircle maximumValue={MAXIMUM} currentValue={count} className="size-[5em]" />
    </Section>
  )
}

import { useState } from 'react'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
import { SmallFallback } from '@/ui/failures/error-fallbacks'
import { IconFallback } from '@/ui/failures/icon-fallback'
import { NotFoundView } from '@/ui/failures/not-found-view'
import { Button } from '@/ui/kit/button/button'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'organisms',
  id: 'error-screens',
  title: 'Error screens',
  words: 'ErrorBoundary SmallFallback IconFallback FullFallback NotFoundView crash',
}

const nothing = () => {}

function Fragile({ variant }: { variant: 'small' | 'full' }) {
  const [isBroken, setIsBroken] = useState(false)
  if (isBroken) throw new Error('Broken on purpose')
  return (
    <Button size="sm" variant="outline" ghost onClick={() => setIsBroken(true)}>
      Break {variant === 'small' ? 'this part' : 'everything'}
    </Button>
  )
}

export default function ErrorScreens({ id }: SectionProps) {
  return (
    <Section title="Error screens" id={id}>
      <Row label="SmallFallback">
        <SmallFallback resetError={nothing} />
      </Row>
      <Row label="IconFallback">
        <span className="size-8">
          <IconFallback resetError={nothing} />
        </span>
        <span className="size-3">
          <IconFallback resetError={nothing} />
        </span>
      </Row>
      <Row label="NotFoundView">
        <div className="border-fore-500 h-[420px] w-full overflow-hidden rounded-md border">
          <NotFoundView />
        </div>
      </Row>
      <Row label="ErrorBoundary">
        <ErrorBoundary variant="small">
          <Fragile variant="small" />
        </ErrorBoundary>
        <ErrorBoundary withoutRouter>
          <Fragile variant="full" />
        </ErrorBoundary>
      </Row>
    </Section>
  )
}

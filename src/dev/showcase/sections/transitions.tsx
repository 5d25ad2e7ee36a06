import { useState } from 'react'
import { Button } from '@/ui/kit/button/button'
import { TRANSITION_PRESETS, type TransitionPresetName } from '@/ui/kit/transition/presets'
import { ClassicTransition } from '@/ui/kit/transition/transition'
import { Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'atoms',
  id: 'transitions',
  title: 'Transitions',
  words: 'ClassicTransition CssTransition animation fade slide pop',
}

const PRESETS = (Object.keys(TRANSITION_PRESETS) as TransitionPresetName[]).filter((name) => name !== 'fadeSlow')

export default function Transitions({ id }: SectionProps) {
  const [isShown, setIsShown] = useState(true)
  return (
    <Section title="Transitions" id={id}>
      <Button size="sm" variant="outline" ghost onClick={() => setIsShown(!isShown)}>
        {isShown ? 'Hide all' : 'Show all'}
      </Button>
      <ul className="mt-4 grid grid-cols-[repeat(auto-fill,minmax(168px,1fr))] gap-3">
        {PRESETS.map((name) => (
          <li key={name} className="border-fore-500 h-11 overflow-hidden rounded-md border p-1">
            {isShown && (
              <ClassicTransition
                name={name}
                component="span"
                className="flex h-full items-center justify-center rounded-sm bg-back-next text-2xs"
              >
                {name}
              </ClassicTransition>
            )}
          </li>
        ))}
      </ul>
    </Section>
  )
}

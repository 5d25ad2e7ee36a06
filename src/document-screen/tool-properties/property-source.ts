import { createContext, useContext } from 'react'
import { UnexpectedError } from '@/core/errors'
import type { EditedProperties, EditGroup } from '@/documents/annotations/collection'

/** Stands for a property in which the selected markups differ. It is shown, and never written. */
export const MIXED = Symbol('mixed')
export type Mixed = typeof MIXED

export const isMixed = (value: unknown): value is Mixed => value === MIXED

/**
 * Where a property control reads and writes: the tool in hand, or the selected markups. Controls use the names of the
 * group's plainest markup ("stroke" for the line of a rectangle and for the border of a text); the source finds the
 * field that plays this part in each of its records.
 */
export interface PropertySource {
  readonly of: 'tool' | 'selection'
  /** Whether there is anything whose properties of this group can be edited */
  readonly has: (group: EditGroup) => boolean
  readonly read: <Name extends keyof EditedProperties>(
    group: EditGroup,
    name: Name,
  ) => EditedProperties[Name] | Mixed | undefined
  /** What isn't final yet is a preview: the hand still drags. Only what is given is written. */
  readonly change: (group: EditGroup, changes: EditedProperties, isFinal: boolean) => void
  /** Back to how it was before the preview */
  readonly cancel: () => void
}

const PropertySourceContext = createContext<PropertySource | null>(null)

export const PropertySourceProvider = PropertySourceContext.Provider

export function usePropertySource(): PropertySource {
  const source = useContext(PropertySourceContext)
  if (!source) throw new UnexpectedError('usePropertySource() used outside of <PropertySourceProvider />')
  return source
}

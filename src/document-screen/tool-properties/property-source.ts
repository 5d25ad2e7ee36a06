import { createContext, useContext, useMemo } from 'react'
import type { Palette } from '@/annotations/palettes'
import type { AnnotationType } from '@/annotations/vocabulary'
import { UnexpectedError } from '@/core/errors'
import { useStoreSelector } from '@/core/store/access'
import type { RootState } from '@/core/store/root-state'
import type { EditedProperties, EditGroup } from '@/documents/annotations/collection'

/** Stands for a property in which the selected markups differ. It is shown, and never written. */
export const MIXED = Symbol('mixed')
export type Mixed = typeof MIXED

export const isMixed = (value: unknown): value is Mixed => value === MIXED

export type PropertyName = keyof EditedProperties
type PropertyValue<Name extends PropertyName> = EditedProperties[Name]

/**
 * Where a property control reads and writes: the tool in hand, or the selected markups. Controls use the names of the
 * group's plainest markup ("stroke" for the line of a rectangle and for the border of a text); the source finds the
 * field that plays this part in each of its records.
 */
export interface PropertySource {
  readonly of: 'tool' | 'selection'
  /** Whether there is anything that has the group, and this property of it */
  readonly has: (group: EditGroup, name?: PropertyName) => boolean
  /** Whether any markup of this kind is among what it edits */
  readonly hasType: (type: AnnotationType) => boolean
  readonly read: <Name extends PropertyName>(
    state: RootState,
    group: EditGroup,
    name: Name,
  ) => PropertyValue<Name> | Mixed
  /** The colours to offer */
  readonly palette: (group: EditGroup) => Palette
  /** What isn't final yet is a preview: the hand still drags. What is final takes all previews along, even an empty change. */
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

/** One property as a control needs it */
interface Property<Value> {
  /** Follows previews; absent where nothing was chosen */
  readonly value: Value | Mixed
  /** Without `isFinal` false, it is written, as one step of the history. */
  readonly change: (value: Value, isFinal?: boolean) => void
  readonly cancel: () => void
}

/** Null where nothing has this property: then the control isn't shown. */
export function useProperty<Name extends PropertyName>(
  group: EditGroup,
  name: Name,
): Property<PropertyValue<Name>> | null {
  const source = usePropertySource()
  const value = useStoreSelector((state) => source.read(state, group, name))
  return useMemo(() => {
    if (!source.has(group, name)) return null
    return {
      value,
      change: (next, isFinal = true) => source.change(group, { [name]: next }, isFinal),
      cancel: source.cancel,
    }
  }, [source, group, name, value])
}

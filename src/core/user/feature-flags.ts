import { getLocalStorageItem, setLocalStorageItem } from '../storage/local-storage'
import { useStoreSelector } from '../store/access'
import { getCurrentUser, isStaff, type UserRecord } from './current-user'

export interface FlagDefinition {
  name?: string
  description?: string
  /** Holds until the flag is switched in this browser. */
  default?: boolean
}

/** Features that are on trial. Each browser keeps its own switches. */
export const FEATURE_FLAG_DEFINITIONS = {
  bottomMessage: { name: 'Bottom Message', description: 'Trivial flag to demonstrate how flags work' },
  tagFolders: { name: 'Tag folders', description: 'A folder-like filtering mechanism based on tags.' },
  debugAnnotationIds: {
    name: 'Debug Annotations',
    description: 'Right click an annotation and log its data',
    default: false,
  },
  panelSplit: { name: 'Panel Split', description: 'Allow canvas panel splitting', default: false },
  snapshotColor: {
    name: 'Snapshot Color Editing',
    description: 'Allow editing the color of snapshot annotations.',
    default: false,
  },
} as const satisfies Record<string, FlagDefinition>

const DEVELOPER_FLAG_DEFINITIONS = { topMessage: {} } as const satisfies Record<string, FlagDefinition>

export type FlagKey = keyof typeof FEATURE_FLAG_DEFINITIONS | keyof typeof DEVELOPER_FLAG_DEFINITIONS

const STORAGE_KEY = 'featureFlags'

function storedFlags(): Partial<Record<string, boolean>> {
  try {
    const flags: unknown = JSON.parse(getLocalStorageItem(STORAGE_KEY, '{}'))
    return typeof flags === 'object' && flags !== null ? (flags as Partial<Record<string, boolean>>) : {}
  } catch {
    return {}
  }
}

/** For features that anybody may switch on. */
export function isFeatureFlagOn(flagKey: FlagKey): boolean {
  const definitions: Partial<Record<string, FlagDefinition>> = FEATURE_FLAG_DEFINITIONS
  return storedFlags()[flagKey] ?? definitions[flagKey]?.default ?? false
}

/** For features that only staff may try. */
export function isFeatureFlagActive({ currentUser, flagKey }: { currentUser: UserRecord; flagKey: FlagKey }): boolean {
  return isStaff(currentUser) && isFeatureFlagOn(flagKey)
}

export function useFeatureFlag(flagKey: FlagKey): boolean {
  const currentUser = useStoreSelector(getCurrentUser)
  return isFeatureFlagActive({ currentUser, flagKey })
}

export function setFeatureFlag({ flagKey, value }: { flagKey: FlagKey; value: boolean }): void {
  setLocalStorageItem(STORAGE_KEY, JSON.stringify({ ...storedFlags(), [flagKey]: value }))
}

export function toggleFeatureFlag(flag: { currentUser: UserRecord; flagKey: FlagKey }): void {
  setFeatureFlag({ flagKey: flag.flagKey, value: !isFeatureFlagActive(flag) })
}

/*
 * Puts together the editor of one tool: header, sample, introduction and property sections.
 * `useTool` completes the stored record from the catalogue, and `useToolProperties` supplies the
 * source that the property controls read and write through a provider. Which sections are open
 * comes from a user setting and is written back on each change. Tools with a library panel take a
 * separate path, where `MarkupLibraryPanel` fills the whole frame.
 */
import { Suspense, useMemo } from 'react'
import { DEFAULT_QUICK_CHOICES, getTool, type ToolDefinition } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { selectToolRecord } from '@/canvas/toolbox/current-tool'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { selectUserLocalSetting, setUserLocalSetting } from '@/core/user/current-user'
import type { DocumentKey } from '@/core/values/document-keys'
import { isPlainObject } from '@/core/values/records'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
import { type SectionKey, type SectionSettings, SectionSettingsProvider } from '@/ui/kit/property-panel'
import { cx } from '@/ui/style/class-names'
import { MarkupLibraryPanel } from '../markup-library/library-parts'
import { PropertySourceProvider } from './property-source'
import { ToolEditorHeader } from './tool-editor-header'
import { ToolIntro } from './tool-intro'
import { DEFAULT_TOOL_PROP_GROUP_SETTINGS, hasToolPanel, ToolPropertyPanel } from './tool-panel-table'
import { ToolPreview } from './tool-preview'
import { useToolProperties } from './tool-source'

/**
 * The name under which the open sections are stored. Both the selector and the update use it, so
 * what is written is what is read.
 */
const SETTINGS_KEY = 'toolPropGroupSettings'
const selectSettings = selectUserLocalSetting(SETTINGS_KEY)

/**
 * Follows the key part by part and copies each level on the way, leaving the old settings
 * untouched. With { line: { dash: true } }, the key ["line", "ends"] and false, the result is {
 * line: { dash: true, ends: false } }. Where a level is missing or holds a plain true or false, a
 * new object takes its place.
 */
const withState = (settings: SectionSettings, [part = '', ...rest]: SectionKey, isOpen: boolean): SectionSettings => {
  const inner = settings[part]
  return { ...settings, [part]: rest.length > 0 ? withState(isPlainObject(inner) ? inner : {}, rest, isOpen) : isOpen }
}

/** The sections that a user has opened or closed stay so, also after a reload. */
function useSectionSettings() {
  const stored = useStoreSelector(selectSettings)
  // Anything stored that isn't a plain object is ignored in favour of the defaults. The first
  // change then saves the defaults together with that change, and from then on the stored copy
  // counts alone.
  const settings = isPlainObject(stored) ? (stored as SectionSettings) : DEFAULT_TOOL_PROP_GROUP_SETTINGS
  // Keeps the same object until the settings change, so the update function builds on the newest
  // ones.
  return useMemo(
    () => ({
      settings,
      updateSettings: (key: SectionKey, isOpen: boolean) =>
        void dispatch(setUserLocalSetting(SETTINGS_KEY, withState(settings, key, isOpen))),
    }),
    [settings],
  )
}

/** A tool with all that it has, whatever its stored record leaves out */
function useTool(toolId: string): ToolDefinition | null {
  // A tool without a stored record comes straight from the catalogue. If it isn't there either,
  // the result is empty and the editor renders nothing.
  const record = useStoreSelector((state) => selectToolRecord(state, toolId)) ?? getTool(toolId)
  // Later spreads win: general quick choices first, then the catalogue's tool, then the user's
  // record. A key that the record holds with the value undefined still overrides the ones before
  // it; only a key that is left out is filled in.
  return useMemo(() => record && { ...DEFAULT_QUICK_CHOICES, ...getTool(record.id), ...record }, [record])
}

interface ToolEditorProps {
  readonly toolId: string
  readonly documentKey: DocumentKey | null
  /** Where there is room for everything at once, as in a panel of its own */
  readonly isExpanded?: boolean
  readonly showPin?: boolean
  readonly className?: string
}

/** How a tool draws: with a sample of it, and all that can be set */
export function ToolEditor({ toolId, documentKey, isExpanded = false, showPin = true, className }: ToolEditorProps) {
  // The three hooks run before the early return, so their order stays the same when a tool appears
  // or goes away.
  const tool = useTool(toolId)
  const source = useToolProperties(toolId)
  const sections = useSectionSettings()
  if (!tool) return null
  // Shared by both branches, so the marker attribute and the caller's class are on the outer
  // element in either case.
  const frame = { 'data-tool-editor': true, className: cx('flex min-h-0 flex-col overflow-hidden', className) }
  // The header below isn't rendered on this path, so `showPin` goes to the library panel itself.
  // Loading and failures are caught inside the frame: an empty box keeps the room meanwhile, and
  // an error stays within the panel.
  if (TOOL_TRAITS[tool.name].panel === 'library')
    return (
      <div {...frame}>
        <ErrorBoundary variant="small">
          <Suspense fallback={<div className="flex-[1_1_32rem]" />}>
            <MarkupLibraryPanel tool={tool} showPin={showPin} />
          </Suspense>
        </ErrorBoundary>
      </div>
    )
  // The header stands outside the scrolling part and stays in view. The sample is there just for
  // tools whose panel is of the "preview" kind, and the providers just where there are properties
  // to set.
  return (
    <div {...frame}>
      <ToolEditorHeader tool={tool} showPin={showPin} />
      <div className="-mt-1 flex min-h-0 flex-auto flex-col overflow-x-hidden overflow-y-auto overscroll-contain pt-1">
        {TOOL_TRAITS[tool.name].panel === 'preview' && (
          <div className="mb-3 shrink-0 px-4">
            <ToolPreview tool={tool} documentKey={documentKey} height={90} />
          </div>
        )}
        <ToolIntro toolName={tool.name} />
        {hasToolPanel(tool) && (
          <PropertySourceProvider value={source}>
            <SectionSettingsProvider {...sections} isExpanded={isExpanded}>
              <ToolPropertyPanel tool={tool} documentKey={documentKey} isExpanded={isExpanded} />
            </SectionSettingsProvider>
          </PropertySourceProvider>
        )}
      </div>
    </div>
  )
}

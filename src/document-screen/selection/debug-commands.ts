/*
 * Builds a debug submenu whose three commands hand over the markups a context menu was opened on:
 * to the console, to the clipboard or to error reports. Each command reads the records from the
 * store when it runs, through markupsOf, rather than from the menu's target. The first two go
 * through debugDataOf, which adds the worked-out geometry under each record's id; the report
 * carries the bare records.
 */
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { MarkupTarget } from '@/canvas/interaction/context-menu/markup-target'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { UnexpectedError } from '@/core/errors'
import { copyToClipboard } from '@/core/files/clipboard'
import { appConfig } from '@/core/platform/environment'
import { getState } from '@/core/store/access'
import { getPageAnnotationMap } from '@/documents/annotations/collection'
import type { CommandSubmenu } from '@/ui/commands/command-menu'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { getFunctionMessage, translate } from '@/ui/messages/lookup'
import { messageSuccess } from '@/ui/toasts/toasts-slice'

const markupsOf = ({ pageKey, editableIds }: MarkupTarget) => {
  const onPage = getPageAnnotationMap(getState(), pageKey)
  // An id with no record on the page, or a page with no map, adds nothing: flatMap drops the empty
  // array.
  return editableIds.flatMap((id) => onPage?.[id] ?? [])
}

/** A damaged markup is the one that somebody looks into: what can't be worked out says why. */
function outcome(read: () => unknown): unknown {
  try {
    return read()
  } catch (failure) {
    // Kept as text because JSON.stringify would turn an Error into {}.
    return String(failure)
  }
}

/** Each record with all that is worked out from it */
const debugDataOf = (target: MarkupTarget) =>
  Object.fromEntries(
    markupsOf(target).map((annotation) => {
      // Each reader runs in its own outcome call, so one that throws costs only its own entry and
      // the others still show.
      const geometry = Object.entries(getAnnotationGeometry(annotation)).map(([name, read]) => [name, outcome(read)])
      return [annotation.id, { annotation, geometry: Object.fromEntries(geometry) }]
    }),
  )

/** For staff who look into a markup that somebody has reported */
export const DEBUG: CommandSubmenu<MarkupTarget> = {
  label: 'contextMenu.annotations.debug',
  icon: ICON_DEFINITIONS.cog,
  groups: [
    [
      {
        id: 'log markups',
        label: 'contextMenu.annotations.debug.logToConsole',
        run(target) {
          console.info('DEBUG_ANNOTATION_DATA:\n', debugDataOf(target))
          const count = target.editableIds.length
          messageSuccess(getFunctionMessage('contextMenu.annotations.debug.loggedToConsole')({ count }))
        },
      },
      {
        id: 'copy data of markups',
        label: 'contextMenu.annotations.debug.copyToClipboard',
        async run(target) {
          // Awaited so that the success message waits for the copy. JSON leaves out geometry that
          // came to undefined, while the console shows it.
          await copyToClipboard(JSON.stringify(debugDataOf(target), null, 2))
          const count = target.editableIds.length
          messageSuccess(getFunctionMessage('contextMenu.annotations.debug.copiedToClipboard')({ count }))
        },
      },
      {
        id: 'report markups',
        label: 'contextMenu.annotations.debug.sendToSentry',
        whyNot: () => (appConfig.sentryIngestHost ? undefined : '!Error reports are switched off'),
        run(target) {
          reportError(new UnexpectedError('Reported annotations').withData({ annotations: markupsOf(target) }))
          messageSuccess(translate('contextMenu.annotations.debug.sentToSentry'))
        },
      },
    ],
  ],
}

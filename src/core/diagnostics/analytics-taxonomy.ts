export interface EventCounter {
  /** Sent only when the count reaches the threshold. */
  onceOnly?: boolean
  threshold?: number
  count?: number
  /** `fb`: what the advertising pixel calls the event, where it differs. */
  taxonomy?: { fb?: string }
}

export interface EventTree {
  [name: string]: EventTree | EventCounter
}

const always = (): EventCounter => ({ onceOnly: false })
const onceAfter = (threshold: number): EventCounter => ({ onceOnly: true, threshold, count: 0 })
const counterOnly = (): EventCounter => ({ count: 0 })
const conversion = (fb?: string): EventCounter => ({ ...onceAfter(1), taxonomy: fb ? { fb } : {} })

/** Every event that may be sent. Its name is the dotted path to its counter; users' own counts have the same form. */
export const ANALYTICS_TAXONOMY = {
  QuilloryPDF: {
    CreateDocument: always(),
    'SharelinkCopied-Sender': always(),
    Export: always(),
    PageView: { Dashboard: always(), Canvas: always() },
    PageInsert: onceAfter(3),
    PageDelete: onceAfter(3),
    PageRearrange: onceAfter(3),
    ViewMarkupHistory: onceAfter(3),
    BookmarkAdd: onceAfter(3),
    DocumentSearch: onceAfter(5),
    HyperlinkClick: onceAfter(5),
    UseTextHighlighter: onceAfter(5),
    UseFreehandHighlighter: onceAfter(5),
    UseNote: onceAfter(5),
    webDefaultPenCount: counterOnly(),
    webEraserCount: counterOnly(),
    webHasCustomizedTool: counterOnly(),
    webHasAddedToolToToolbar: counterOnly(),
    SignatureBank: { Added: always() },
    QuickTool: { ToolLoaded: always(), ActionCompleted: always(), FollowupAction: always(), ContinueAction: always() },
    '3rdPartySync': { Established: always(), Disconnected: always(), Removed: always() },
  },
  activation: {
    localfile: { open: { anon: conversion() } },
    cloudaccount: { created: conversion('CompleteRegistration') },
    docshared: { invitation: conversion(), linkcopied: conversion() },
  },
  dropoff: { clickedtodesktop: conversion() },
} satisfies EventTree

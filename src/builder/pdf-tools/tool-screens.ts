import { type LazyPart, lazyPart } from '@/core/async/load-part'
import { QUICK_TOOL_ROUTE_ALIASES } from '../quick-tools'
import { PDF_TOOLS } from './catalogue'

type ToolScreen = LazyPart<object>

const compress = lazyPart(async () => (await import('./compress-tool')).CompressTool)
const flatten = lazyPart(async () => (await import('./flatten-tool')).FlattenTool)
const convert = lazyPart(async () => (await import('./convert-tool/convert-tool')).ConvertTool)
const view = lazyPart(async () => (await import('./view-tool')).ViewTool)
const build = lazyPart(async () => (await import('./builder-tools')).BuilderTool)
const number = lazyPart(async () => (await import('./page-numbering/page-numbering-tool')).PageNumberingTool)
const headerFooter = lazyPart(async () => (await import('./header-footer/header-footer-tool')).HeaderFooterTool)
const watermark = lazyPart(async () => (await import('./watermark/watermark-tool')).WatermarkTool)

const SCREENS: Readonly<Record<string, ToolScreen>> = {
  'compress-pdf': compress,
  'compress-pdfs': compress,
  'flatten-pdf': flatten,
  'flatten-pdfs': flatten,
  'pdf-viewer-online': view,
  'add-page-numbers': number,
  'add-header-footer': headerFooter,
  'watermark-pdf': watermark,
  ...Object.fromEntries(Object.keys(QUICK_TOOL_ROUTE_ALIASES).map((name) => [name, build])),
  ...Object.fromEntries(
    Object.keys(PDF_TOOLS)
      .filter((name) => name.startsWith('convert-'))
      .map((name) => [name, convert]),
  ),
}

/** What runs the tool of that name */
export const findToolScreen = (name: string): ToolScreen | undefined =>
  Object.hasOwn(SCREENS, name) ? SCREENS[name] : undefined

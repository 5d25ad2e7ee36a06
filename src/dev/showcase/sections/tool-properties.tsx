import { getTool, TOOL_IDS } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
import { ToolEditor } from '@/document-screen/tool-properties/tool-editor'
import { ToolPreview } from '@/document-screen/tool-properties/tool-preview'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'organisms',
  id: 'tool-properties',
  title: 'Tool properties',
  words: 'ToolPreview colour thickness opacity line ends dashes captions',
}

const SHOWN_TOOLS = TOOL_IDS.filter((id) => TOOL_TRAITS[id].panel === 'preview').flatMap((id) => getTool(id) ?? [])

const EDITED_TOOLS = [
  'ink',
  'rectangle',
  'arrow',
  'text',
  'callout',
  'length',
  'area',
  'hyperlink',
  'tape',
  'stamp',
  'bookmark',
  'snapshot',
]

export default function ToolProperties({ id }: SectionProps) {
  return (
    <Section id={id} title={entry.title}>
      <Heading title="Previews" note="What each tool will draw" />
      <div className="grid grid-cols-[repeat(auto-fill,minmax(120px,1fr))] gap-3">
        {SHOWN_TOOLS.map((tool) => (
          <figure key={tool.id} className="m-0 rounded-lg bg-back-200 text-center text-xs">
            <ToolPreview tool={tool} documentKey={null} height={90} />
            <figcaption className="pb-2">{tool.visibleName}</figcaption>
          </figure>
        ))}
      </div>
      <Heading title="Tool editors" note="In a narrow panel, where groups of properties take turns" />
      <div className="flex flex-wrap items-start gap-3">
        {EDITED_TOOLS.map((toolId) => (
          <div key={toolId} className="w-70 rounded-lg border border-fore-500">
            <ToolEditor toolId={toolId} documentKey={null} showPin={false} />
          </div>
        ))}
      </div>
    </Section>
  )
}

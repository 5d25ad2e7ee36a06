import { getTool, TOOL_IDS } from '@/annotations/tool-catalogue'
import { TOOL_TRAITS } from '@/annotations/tool-traits'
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
    </Section>
  )
}

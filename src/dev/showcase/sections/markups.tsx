/*
 * Draws every sample markup on a small SVG page, grouped under headings, and shows previews of
 * stamps and of the first sample group outside a page. A single checkbox in the default export
 * decides for all tiles whether the geometry overlay is drawn. Each tile turns its page by the
 * turns stored in the annotation, and renderer and overlay share that transformed group, so the
 * two stay aligned. Hovering is kept per tile and adds an outline to that tile's markup.
 */
import { useState } from 'react'
import { getAnnotationGeometry } from '@/annotations/geometry/geometry-by-type'
import type { AnnotationRecord } from '@/annotations/records'
import { STAMP_PRESETS } from '@/annotations/stamp-presets'
import { AnnotationPreview } from '@/canvas/renderers/annotation-preview'
import { AnnotationRenderer } from '@/canvas/renderers/annotation-renderer'
import { pathData } from '@/canvas/renderers/svg-attributes'
import { useTextFonts } from '@/canvas/renderers/text-fonts'
import { pageRotationMatrix, toCssMatrix } from '@/core/geometry/matrices'
import { polygonsToPath } from '@/core/geometry/polygons'
import { SAMPLE_GROUPS, type Sample } from '../../markups/samples'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'organisms',
  id: 'markups',
  title: 'Markups',
  words: 'AnnotationRenderer AnnotationPreview stamps Shape Line Caption TextRenderer arrows lengths areas',
}

/** What is hit, and the points that drawing snaps to. */
function GeometryOverlay({ annotation }: { annotation: AnnotationRecord }) {
  // The hook's result is not used, but it has to be called on each render, ahead of any condition,
  // like other hooks.
  useTextFonts()
  // Polygon, box and snap points all come from this one geometry object. The path uses the
  // even-odd rule, so an area enclosed by two outlines stays unfilled and holes remain visible.
  // The group ignores pointer events, so the overlay never takes them from the markup beneath.
  const geometry = getAnnotationGeometry(annotation)
  // There may be no box, in which case the dashed rectangle is left out. Snap points are optional
  // too: if the geometry has no such method, the optional call skips the map with it.
  const box = geometry.boundingBox()
  return (
    <g pointerEvents="none">
      <path
        d={pathData(polygonsToPath(geometry.polygon(), undefined, true))}
        fill="#4064F4"
        fillOpacity={0.25}
        fillRule="evenodd"
      />
      {box && (
        <rect
          x={box.left}
          y={box.top}
          width={box.right - box.left}
          height={box.bottom - box.top}
          fill="none"
          stroke="#4064F4"
          strokeWidth={0.5}
          strokeDasharray="2,2"
        />
      )}
      {geometry.snapPoints?.().map((point, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: points have no identity but their place
        <circle key={index} cx={point.x} cy={point.y} r={1.5} fill={point.type === 'caption' ? '#FD64D2' : '#00A344'} />
      ))}
    </g>
  )
}

/**
 * The size of an unturned page in SVG units. Tiles use the same numbers for their view, so a
 * change here alters the proportions of every tile.
 */
const PAGE = { width: 200, height: 120 }

/** One markup on its page, which is shown turned as it was when the markup was made. */
function Tile({ sample: { name, annotation }, showGeometry }: { sample: Sample; showGeometry: boolean }) {
  // Passed on as false or 1, so the renderer receives a number just while the pointer is over the
  // tile.
  const [hovered, setHovered] = useState(false)
  // An odd number of turns swaps the sides. With one turn the page is 120 by 200, and the view
  // becomes "-40 40 200 120": 40 units of blank space left and right, and 40 cut off above and
  // below. With no turn or two it is "0 0 200 120", the whole page.
  const [width, height] = annotation.turns % 2 === 0 ? [PAGE.width, PAGE.height] : [PAGE.height, PAGE.width]
  // All tiles are alike; of an upright page they show the middle.
  const view = `${(width - PAGE.width) / 2} ${(height - PAGE.height) / 2} ${PAGE.width} ${PAGE.height}`
  return (
    <figure className="m-0">
      <svg
        viewBox={view}
        className="border-fore-500 block w-full rounded-sm border bg-white"
        role="img"
        aria-label={name}
        onPointerEnter={() => setHovered(true)}
        onPointerLeave={() => setHovered(false)}
      >
        <g transform={toCssMatrix(pageRotationMatrix(annotation.turns, width, height))}>
          <AnnotationRenderer annotation={annotation} withOutline={hovered && 1} />
          {showGeometry && <GeometryOverlay annotation={annotation} />}
        </g>
      </svg>
      <figcaption className="text-fore-200 mt-1 truncate text-xs">{name}</figcaption>
    </figure>
  )
}

/**
 * The id of each preset becomes the React key of its preview, so ids must be unique.
 */
const STAMPS = Object.values(STAMP_PRESETS)

/** As panels show what a tool places, and what was saved */
const Previews = () => (
  <>
    <Heading title="Outside a page" />
    <div className="mb-6 flex flex-wrap gap-3">
      {STAMPS.map(({ id, annotation }) => (
        <AnnotationPreview
          key={id}
          className="rounded-sm bg-white"
          width={120}
          height={60}
          padding={6}
          center
          annotation={annotation}
        />
      ))}
      {SAMPLE_GROUPS.slice(0, 1).flatMap(({ samples }) =>
        samples.map(({ name, annotation }) => (
          <AnnotationPreview
            key={name}
            title={name}
            className="rounded-sm bg-white"
            size={60}
            padding={6}
            center
            annotations={[annotation]}
          />
        )),
      )}
    </div>
  </>
)

/**
 * The checkbox state lives here, above the tiles, so that one change reaches them all. Group
 * titles and the sample names within a group are used as keys, so neither may repeat.
 */
export default function Markups({ id }: SectionProps) {
  const [showGeometry, setShowGeometry] = useState(false)
  return (
    <Section id={id} title="Markups">
      <label className="mb-4 flex items-center gap-2 text-sm">
        <input type="checkbox" checked={showGeometry} onChange={() => setShowGeometry(!showGeometry)} />
        Show what is hit, the box and the snap points
      </label>
      <Previews />
      {SAMPLE_GROUPS.map(({ title, samples }) => (
        <div key={title}>
          <Heading title={title} />
          <div className="grid grid-cols-2 gap-3 sm:grid-cols-3 lg:grid-cols-5">
            {samples.map((sample) => (
              <Tile key={sample.name} {...{ sample, showGeometry }} />
            ))}
          </div>
        </div>
      ))}
    </Section>
  )
}

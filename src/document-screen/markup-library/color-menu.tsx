import { shownColorsOf } from '@/annotations/appearance'
import type { AnnotationRecord } from '@/annotations/records'
import { useStoreSelector } from '@/core/store/access'
import { isVisibleColor } from '@/core/values/colors'
import { uniqueValues } from '@/core/values/lists'
import { getMarkups } from '@/sync/markup-library/saved-markups'
import { ColorPickerMenu } from '@/ui/kit/color-picker/color-picker-menu'
import { recolorMarkups } from './library-commands'

/** Nothing where line and fill differ, or neither is seen. The border of a text keeps its colour. */
function colorOf(annotation: AnnotationRecord): string | undefined {
  const [first, ...others] = shownColorsOf(annotation).filter((shown) => shown.of !== 'textBorder')
  return others.length === 0 ? first?.color : undefined
}

function commonColor(annotations: readonly AnnotationRecord[]): string | null {
  const [color, ...others] = uniqueValues(annotations.map(colorOf).filter(isVisibleColor))
  return color && others.length === 0 ? color : null
}

const nothing = () => undefined

/** One colour for all that the markups consist of */
export function ColorMenu({ ids }: { readonly ids: readonly string[] }) {
  const collection = useStoreSelector(getMarkups)
  const color = commonColor(ids.flatMap((id) => collection[id]?.annotations ?? []))
  return (
    <ColorPickerMenu
      color={color}
      onChange={(next, isFinal) => isFinal && recolorMarkups(ids, next)}
      onCancel={nothing}
    />
  )
}

import { cx } from '../style/class-names'

/**
 * What is always seen: the last letters, and what kind of file it is. A blank before them would look like a gap, and letters
 * of scripts that join them, such as Arabic or Hindi, would fall apart there: only others begin it.
 */
const KEPT_END = /^(.*?)((?:[\p{Lu}\p{Ll}\p{N}\p{P}\p{Script=Han}].{0,6})?(?:\.\w{2,4})?)$/su

interface LongNameProps {
  readonly name: string
  readonly className?: string
}

/**
 * A name on one line, and whole in its tooltip. The files of one project often begin alike, so what has no room is left
 * out before the end. Whatever is around it tells the name to assistive technology.
 */
export function LongName({ name, className }: LongNameProps) {
  const [, start, end] = KEPT_END.exec(name) ?? []
  return (
    <span
      title={name}
      dir="auto"
      translate="no"
      className={cx('flex w-fit min-w-0 max-w-full whitespace-pre', className)}
    >
      <span className="overflow-hidden text-ellipsis">{start}</span>
      <span className="shrink-0">{end}</span>
    </span>
  )
}

import { type ComponentProps, Fragment } from 'react'
import { cx } from '../style/class-names'

/** The cap of a key. */
export function Kbd({ className, ...rest }: ComponentProps<'kbd'>) {
  return (
    <kbd
      className={cx(
        'h-4 min-w-4 shrink-0 rounded-sm px-1 text-center align-middle font-sans text-[10px] capitalize leading-4',
        'text-fore-300 outline outline-1 outline-shade-400',
        className,
      )}
      {...rest}
    />
  )
}

export function MultiKbd({ className, keys, ...rest }: ComponentProps<'span'> & { keys: readonly string[] }) {
  return (
    <span className={cx('flex items-center gap-0.5', className)} {...rest}>
      {keys.map((key, index) => (
        <Fragment key={key}>
          {index > 0 && <span className="text-fore-300 text-2xs font-semibold">+</span>}
          <Kbd>{key}</Kbd>
        </Fragment>
      ))}
    </span>
  )
}

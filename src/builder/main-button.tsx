import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { cx } from '@/ui/style/class-names'

/** Does what a screen or dialog is there for. */
export const MainButton = ({ className, ...rest }: ButtonProps) => (
  <Button
    cta
    color="primary"
    variant="plain"
    shape="pill"
    size={null}
    className={cx('min-h-10 px-5 text-sm pointer-coarse:min-h-11', className)}
    {...rest}
  />
)

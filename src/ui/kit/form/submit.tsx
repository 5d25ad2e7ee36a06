import { useStore } from '@tanstack/react-form'
import { Button, type ButtonProps } from '../button/button'
import { PromptOnLeave } from '../input/prompt-on-leave'
import { useFormContext } from './form-context'

interface SubmitProps extends ButtonProps {
  /** Can be pressed although nothing has changed. */
  allowNoChange?: boolean
}

/** Knows whether there is something to submit. */
export function Submit({ loading, disabled, allowNoChange, onClick, ...rest }: SubmitProps) {
  const form = useFormContext()
  const { canSubmit, isSubmitting, isDefaultValue } = useStore(form.store, (state) => state)
  return (
    <Button
      type="submit"
      loading={loading || isSubmitting}
      disabled={disabled || !canSubmit || isSubmitting || (!allowNoChange && isDefaultValue)}
      onClick={(event) => {
        onClick?.(event)
        // Or a form element that sends the form too would do it a second time.
        event.preventDefault()
        form.handleSubmit()
      }}
      {...rest}
    />
  )
}

export function ConfirmDiscardData() {
  const form = useFormContext()
  const isDirty = useStore(form.store, (state) => state.isDirty)
  return (
    <PromptOnLeave
      when={isDirty}
      message="This page is asking you to confirm that you want to leave — information you’ve entered may not be saved."
    />
  )
}

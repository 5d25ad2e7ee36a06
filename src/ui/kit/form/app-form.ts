import { createFormHook } from '@tanstack/react-form'
import { FieldErrors, LabelField, LabelInputField } from './fields'
import { fieldContext, formContext } from './form-context'
import { ConfirmDiscardData, Submit } from './submit'

/**
 * A form's state: values, touched fields, errors and sending. Screens wrap the fields in `form.AppForm` and a `FormRoot`
 * and draw each with `form.AppField`.
 */
export const { useAppForm } = createFormHook({
  fieldContext,
  formContext,
  fieldComponents: { LabelField, LabelInputField, FieldErrors },
  formComponents: { Submit, ConfirmDiscardData },
})

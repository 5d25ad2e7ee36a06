import type { ComponentProps, ReactNode } from 'react'
import { getUserFullName } from '@/account/profile'
import { getPdfConfig } from '@/core/platform/environment'
import { getState } from '@/core/store/access'
import { getCurrentUser } from '@/core/user/current-user'
import { Checkbox } from '@/ui/kit/checkbox-switch'
import { Dialog } from '@/ui/kit/dialog/dialog'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot, LabelField } from '@/ui/kit/form/fields'
import { useFieldContext } from '@/ui/kit/form/form-context'
import { fieldValidators, validateOptionalEmail, validateRequired } from '@/ui/kit/form/validators'
import { TextArea } from '@/ui/kit/input/input'
import { Select } from '@/ui/kit/select/select'
import { type MessageKey, T, translate } from '@/ui/messages/lookup'
import { messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import { closeHelp } from '../help-dialog'
import { type FeedbackValues, submitFeedback } from './send-feedback'

const CATEGORIES = [
  'Annotations and tools',
  'Documents',
  'Uploading and sharing',
  'User interface',
  'Account and licensing',
  'Dashboard',
  'Email notifications',
  'Sign up/Sign in',
  'Other',
] as const

const PHONE_CATEGORIES = ['Feature/Suggestion', 'Bugs/Issues'] as const

const ISSUE_HINT = `Describe the issue and the steps to reproduce the issue.

Example:
Step 1 - Annotated on document
Step 2 - Saved the file via Ctrl + S on the keyboard`

interface FeedbackFormProps {
  readonly kind: string
  readonly head: MessageKey
  readonly where: MessageKey
  readonly description: MessageKey
  readonly placeholder: string
  readonly categories?: readonly string[]
  /** Asks for the steps that led to a problem, too. */
  readonly repro?: MessageKey
  readonly thanks?: string
}

const Terms = ({ name }: { readonly name: MessageKey }) => {
  const { termsUrl } = getPdfConfig()
  if (!termsUrl) return translate(name)
  return (
    <a href={termsUrl} target="_blank" rel="noreferrer" className="underline">
      {translate(name)}
    </a>
  )
}

const CONSENT = 'feedback.reportIssue.form.consent'

function ConsentField() {
  const { state, handleChange } = useFieldContext<boolean>()
  return (
    <div>
      <label className="flex cursor-pointer items-start gap-2.5 text-fore-200 text-xs">
        <Checkbox.Root size="sm" checked={state.value} onValueChange={handleChange} />
        <span>
          <T
            name={CONSENT}
            termsAndConditions={<Terms name={`${CONSENT}.termsAndConditions`} />}
            privacyPolicy={<Terms name={`${CONSENT}.privacyPolicy`} />}
          />
        </span>
      </label>
      {state.meta.errors.length > 0 && (
        <p role="alert" className="mt-1 pl-7 text-negative text-xs">
          Please tick this first
        </p>
      )}
    </div>
  )
}

function ChoiceField({ label, choices }: { readonly label: ReactNode; readonly choices: readonly string[] }) {
  const { state, handleChange } = useFieldContext<string>()
  return (
    <LabelField label={label} htmlFor={undefined}>
      <Select.Root value={state.value} onValueChange={handleChange}>
        <Select.TriggerButton ghost outline size="md" />
        <Select.Content>
          {choices.map((choice) => (
            <Select.Item key={choice} value={choice}>
              {choice}
            </Select.Item>
          ))}
        </Select.Content>
      </Select.Root>
    </LabelField>
  )
}

interface LongTextFieldProps extends Pick<ComponentProps<typeof TextArea>, 'rows' | 'autoFocus' | 'placeholder'> {
  readonly label: ReactNode
}

function LongTextField({ label, ...rest }: LongTextFieldProps) {
  const { state, handleChange } = useFieldContext<string>()
  return (
    <LabelField label={label} htmlFor={undefined}>
      <TextArea
        ghost
        variant="outline"
        size="md"
        className="resize-none"
        value={state.value}
        onValueChange={handleChange}
        {...rest}
      />
    </LabelField>
  )
}

function FeedbackForm({
  kind,
  head,
  where,
  description,
  placeholder,
  categories = CATEGORIES,
  repro,
  thanks = 'Thanks for your feedback',
}: FeedbackFormProps) {
  const user = getCurrentUser(getState())
  const name = getUserFullName(user, '').trim()
  const start: FeedbackValues = {
    name,
    email: String(user.email ?? ''),
    where: categories[0] ?? '',
    description: '',
    repro: '',
    accept: false,
  }
  const form = useAppForm({
    defaultValues: start,
    onSubmit: async ({ value }) => {
      const messageId = `feedback ${kind}`
      try {
        const way = await submitFeedback(kind, value)
        closeHelp()
        if (way === 'sent') messageSuccess(thanks, { messageId })
      } catch (failure) {
        console.warn('Sending feedback failed', failure)
        messageError('Your feedback could not be sent. Try again when you are online.', { messageId })
      }
    },
  })
  const required = fieldValidators({ validate: validateRequired })
  return (
    <form.AppForm>
      <FormRoot className="flex flex-col gap-4" onSubmit={() => form.handleSubmit()}>
        <header className="px-8 text-center">
          <Dialog.Title className="font-semibold text-xl">
            <T>{head}</T>
          </Dialog.Title>
          <Dialog.Description className="mt-1 text-fore-200 text-sm">
            <T name="feedback.reportIssue.sub" />
          </Dialog.Description>
        </header>
        <div className="grid gap-4 sm:grid-cols-2">
          <form.AppField name="name">
            {(field) => (
              <field.LabelInputField label={<T name="feedback.reportIssue.form.name" />} size="md" autoFocus={!name} />
            )}
          </form.AppField>
          <form.AppField
            name="email"
            validators={fieldValidators({ validate: (value: string) => validateOptionalEmail(value) })}
          >
            {(field) => (
              <field.LabelInputField label={<T name="feedback.reportIssue.form.email" />} type="email" size="md" />
            )}
          </form.AppField>
        </div>
        <form.AppField name="where">{() => <ChoiceField label={<T>{where}</T>} choices={categories} />}</form.AppField>
        <form.AppField name="description" validators={required}>
          {() => (
            <LongTextField label={<T>{description}</T>} rows={6} autoFocus={Boolean(name)} placeholder={placeholder} />
          )}
        </form.AppField>
        {repro && <form.AppField name="repro">{() => <LongTextField label={<T>{repro}</T>} rows={4} />}</form.AppField>}
        <form.AppField name="accept" validators={required}>
          {() => <ConsentField />}
        </form.AppField>
        <form.ConfirmDiscardData />
        <DialogButtons onCancel={closeHelp}>
          <form.Submit allowNoChange {...MAIN_BUTTON}>
            Send
          </form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

const FeedbackDialog = (props: FeedbackFormProps) => (
  <Dialog.Content focusTrap={false} className="max-h-[90dvh] w-[680px] p-6">
    <Dialog.Close className="absolute top-3 right-3" />
    <FeedbackForm {...props} />
  </Dialog.Content>
)

export const SuggestionDialog = () => (
  <FeedbackDialog
    kind="Suggestion"
    head="feedback.suggestion.head"
    where="feedback.suggestion.form.where"
    description="feedback.suggestion.form.description"
    placeholder="Describe where you would like to make suggestions"
  />
)

export const IssueDialog = () => (
  <FeedbackDialog
    kind="Issue"
    head="feedback.reportIssue.head"
    where="feedback.reportIssue.form.where"
    description="feedback.reportIssue.form.description"
    placeholder={ISSUE_HINT}
  />
)

export const PhoneFeedbackDialog = () => (
  <FeedbackDialog
    kind="Feedback from a phone"
    head="feedback.suggestion.head"
    categories={PHONE_CATEGORIES}
    where="feedback.suggestion.android.form.what"
    description="feedback.suggestion.android.form.description"
    placeholder="Describe where you would like to make suggestions"
    repro="feedback.suggestion.android.form.repro"
    thanks="Thanks for your feedback, this has been sent straight to our product team!"
  />
)

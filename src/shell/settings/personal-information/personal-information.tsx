import { useEffect, useState } from 'react'
import { editProfileAction, isAnonymousUser, requireProfileAction, signinAction } from '@/account/profile'
import { dispatch, getState, useStoreSelector } from '@/core/store/access'
import { getCurrentUser, type UserRecord } from '@/core/user/current-user'
import { pick } from '@/core/values/records'
import { resendRecoveryEmailConfirmation } from '@/services/account'
import { serverErrorsOf } from '@/services/refusals'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Alert } from '@/ui/kit/alert'
import { Button } from '@/ui/kit/button/button'
import { MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateEmail, validateOptionalEmail, validateRequired } from '@/ui/kit/form/validators'
import { Loading } from '@/ui/kit/loading'
import { cx } from '@/ui/style/class-names'
import { messageCritical, messageError, messageSuccess } from '@/ui/toasts/toasts-slice'
import { DeleteAccountButton } from './delete-account'

const FIELDS = ['email', 'firstName', 'lastName', 'secondaryEmail', 'company', 'industry'] as const
type Profile = Record<(typeof FIELDS)[number], string>

const profileOf = (user: UserRecord) =>
  Object.fromEntries(FIELDS.map((name) => [name, String(user[name] ?? '')])) as Profile

const CONFIRM = 'Click the link in it to confirm your new email address'

function tellSaved(before: Profile, after: Profile): void {
  if (after.email && after.email !== before.email) {
    messageSuccess(`We've sent an email to ${after.email}. ${CONFIRM}`)
  } else if (after.secondaryEmail === before.secondaryEmail) messageSuccess('Your profile has been updated')
  else if (!after.secondaryEmail) messageSuccess("We've removed your secondary email")
  else {
    messageSuccess(
      <>
        We've sent an email to <b>{after.secondaryEmail}</b>. {CONFIRM}
      </>,
    )
  }
}

const EMAIL_TAKEN = 'Account with this email already exists'

function tellRefused(failure: unknown): void {
  const reasons = serverErrorsOf(failure).map(({ errorMessage }) => errorMessage)
  if (reasons.includes(EMAIL_TAKEN)) {
    messageError('The email has already been used for an account in Quillory. Please use a different email address.')
  } else messageCritical(['saving your details', reasons[0]].filter(Boolean).join(' - '), failure)
}

const ConfirmationHint = () => (
  <Button
    size={null}
    className="gap-1 whitespace-normal text-left text-orange-600 dark:text-orange-400 text-xs"
    onClick={() => resendRecoveryEmailConfirmation().catch(() => undefined)}
  >
    <QlIcon icon={ICON_DEFINITIONS.warningAlt} width={12} className="shrink-0 max-md:hidden" />
    <span>
      Please check your inbox to verify your email. <u>Resend email</u>
    </span>
  </Button>
)

const NAME = 'flex min-w-40 flex-1 flex-col gap-1.5'

function ProfileForm({ user }: { readonly user: UserRecord }) {
  const isAnonymous = isAnonymousUser(user)
  const [isEditing, setIsEditing] = useState(false)
  const form = useAppForm({
    defaultValues: profileOf(user),
    onSubmit: async ({ value }) => {
      setIsEditing(false)
      try {
        // What somebody has changed elsewhere meanwhile stays.
        const changed = FIELDS.filter((name) => form.getFieldMeta(name)?.isDirty)
        if (changed.length > 0) await dispatch(editProfileAction(pick(value, changed)))
        tellSaved(profileOf(user), value)
        // A new address isn't the user's yet.
        form.reset(profileOf(getCurrentUser(getState())))
      } catch (failure) {
        setIsEditing(true)
        tellRefused(failure)
      }
    },
  })
  const cancel = () => {
    setIsEditing(false)
    form.reset()
  }
  const isUnconfirmed = Boolean(user.secondaryEmail) && user.secondaryEmailConfirmed === false
  const look = { disabled: !isEditing, size: 'md' } as const
  const required = fieldValidators({ validate: validateRequired })
  return (
    <form.AppForm>
      <FormRoot
        className={cx(
          'flex flex-col gap-4',
          // What stands there is there to be read, also while it can't be changed.
          isAnonymous ? 'opacity-50' : 'flex-1 [&_input:disabled]:border-fore-500 [&_input:disabled]:opacity-100',
        )}
        onSubmit={() => form.handleSubmit()}
      >
        <div className="flex flex-wrap gap-4">
          <form.AppField name="firstName" validators={required}>
            {(field) => <field.LabelInputField label="First name" className={NAME} {...look} />}
          </form.AppField>
          <form.AppField name="lastName" validators={required}>
            {(field) => <field.LabelInputField label="Last name" className={NAME} {...look} />}
          </form.AppField>
        </div>
        <form.AppField
          name="email"
          validators={fieldValidators({ validate: [validateRequired, (value: string) => validateEmail(value)] })}
        >
          {(field) => <field.LabelInputField label="Email" {...look} />}
        </form.AppField>
        {isEditing && (
          <Alert level="info" clear className="text-xs">
            Changing your email here will disconnect the old email you use to log in to Quillory PDF. You'll need to use
            the new email address to log in instead.
          </Alert>
        )}
        <form.AppField
          name="secondaryEmail"
          validators={fieldValidators({ validate: (value: string) => validateOptionalEmail(value) })}
        >
          {(field) => <field.LabelInputField label="Secondary Email" {...look} />}
        </form.AppField>
        {!isEditing && isUnconfirmed && <ConfirmationHint />}
        <form.AppField name="industry">{(field) => <field.LabelInputField label="Industry" {...look} />}</form.AppField>
        <form.AppField name="company">{(field) => <field.LabelInputField label="Company" {...look} />}</form.AppField>
        {!isAnonymous && (
          <footer className="mt-auto flex flex-wrap items-center justify-between gap-3 pt-3">
            <DeleteAccountButton email={String(user.email)} />
            <div className="ml-auto flex gap-2">
              {isEditing ? (
                <>
                  <Button cta size="sm" className="text-sm" onClick={cancel}>
                    Cancel
                  </Button>
                  <form.ConfirmDiscardData />
                  <form.Submit {...MAIN_BUTTON}>Save details</form.Submit>
                </>
              ) : (
                <form.Subscribe selector={(state) => state.isSubmitting}>
                  {(isSaving) => (
                    <Button {...MAIN_BUTTON} loading={isSaving} onClick={() => setIsEditing(true)}>
                      Edit details
                    </Button>
                  )}
                </form.Subscribe>
              )}
            </div>
          </footer>
        )}
      </FormRoot>
    </form.AppForm>
  )
}

/** Who the user is, as the account has it */
export function PersonalInformation() {
  const user = useStoreSelector(getCurrentUser)
  const [isLoading, setIsLoading] = useState(!isAnonymousUser(user))
  useEffect(() => {
    // Without a connection, what is known here is shown.
    dispatch(requireProfileAction())
      .catch(() => undefined)
      .finally(() => setIsLoading(false))
  }, [])
  if (isLoading) return <Loading width={24} className="m-auto text-fore-200" />
  return (
    <>
      {isAnonymousUser(user) && (
        <Alert level="info" className="mb-4">
          Don’t stay anonymous -{' '}
          <Button link size={null} className="inline underline" onClick={() => dispatch(signinAction())}>
            log in to edit your details
          </Button>
        </Alert>
      )}
      <ProfileForm user={user} />
    </>
  )
}

/*
 * Shows a form whose submission can fail after the fields themselves were found valid, and a
 * button for opening a file. The submit handler waits, then either puts an error on the mail field
 * through the form state or reports success in a message. No request is sent; the list of members
 * stands in for a server's answer.
 */
import { ClassicButton } from '@/ui/older-kits/button/classic-button'
import { ClassicForm } from '@/ui/older-kits/form/classic-form'
import { type ClassicFormState, useClassicForm } from '@/ui/older-kits/form/classic-form-state'
import { InputType } from '@/ui/older-kits/input/input-type'
import { SuperSelect } from '@/ui/older-kits/select/super-select'
import { messageSuccess } from '@/ui/toasts/toasts-slice'
import { OpenFileInput } from './open-file-input'

interface Invitation extends Record<string, unknown> {
  name: string
  mail: string
  role: string
}

const ROLES = ['Reader', 'Collaborator', 'Admin']
/**
 * Compared exactly, so the same address in other letter case counts as new.
 */
const MEMBERS = ['mara.lind@example.com']

/** Takes as long as a server, and refuses who is there already. */
async function invite({ mail }: Invitation, form: ClassicFormState<Invitation>) {
  // One second of waiting, so that the form can be seen while its submission is pending.
  await new Promise((resolve) => setTimeout(resolve, 1000))
  if (MEMBERS.includes(mail)) form.setFieldsError({ mail: 'is a member already' })
  else messageSuccess(`${mail} was invited`)
}

/**
 * Each field starts from 190px and grows, so fields wrap onto new rows when the form is narrow.
 */
const FIELD = { style: { flex: '1 1 190px' } }

/** A form that a server may refuse: try mara.lind@example.com. */
export function InviteForm() {
  // The address filled in is the one in MEMBERS, so keeping it leads to the refusal.
  const form = useClassicForm<Invitation>('invite', { name: '', mail: 'mara.lind@example.com', role: 'Reader' })
  return (
    <ClassicForm form={form} onSubmit={invite} className="flex w-full flex-wrap items-center gap-3">
      <InputType.Field {...FIELD} name="name" label="Name" validate={ClassicForm.required} />
      <InputType.Field
        {...FIELD}
        name="mail"
        label="E-mail"
        validate={[ClassicForm.required, ClassicForm.email]}
        inputProps={{ type: 'email' }}
      />
      <InputType.Field {...FIELD} name="role" label="Role" outline inputComponent={SuperSelect.Menu}>
        {ROLES.map((role) => (
          <SuperSelect.Menu.Option key={role} value={role} />
        ))}
      </InputType.Field>
      <ClassicForm.Submit component={ClassicButton} md plain primary whenDirty text="Invite" />
    </ClassicForm>
  )
}

export const OpenFileButton = () => (
  <OpenFileInput md outline secondary withoutNavigation onDone={() => messageSuccess('It is in your documents')}>
    Open a file…
  </OpenFileInput>
)

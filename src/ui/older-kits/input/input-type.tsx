import { InputBase } from './input-base'
import { InputBox, TextInput } from './input-box'
import { InputField } from './input-field'
import { InputFile } from './input-file'

/** The text input of the older screens, in a box. */
export const InputType = Object.assign(TextInput, {
  displayName: 'InputType',
  Field: InputField,
  Base: InputBase,
  Box: InputBox,
  ViewablePassword: TextInput,
  File: InputFile,
})

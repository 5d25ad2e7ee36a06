import { useState } from 'react'
import { EmailLink, IconTitleSubtitle, InitialsCircle } from '@/ui/kit/avatar'
import { Button } from '@/ui/kit/button/button'
import {
  DataTable,
  type DataTableOptions,
  TableContainer,
  TablePlaceholder,
  type TableRow,
  tableColumns,
} from '@/ui/kit/data-table/data-table'
import { TableSearch } from '@/ui/kit/data-table/table-search'
import { Select } from '@/ui/kit/select/select'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'table',
  title: 'Table',
  words: 'DataTable TableSearch TablePlaceholder sort',
}

const ROLES = {
  ao: 'Account Owner',
  admin: 'Admin',
  member: 'Member',
}
type Role = keyof typeof ROLES

interface Person {
  name: string
  email: string
  role: Role
}

const MARA = { name: 'Mara Lind', email: 'mara.lind@example.com' }
const PEOPLE: Person[] = [
  { ...MARA, role: 'ao' },
  { name: 'Jonas Weber', email: 'jonas.weber@example.com', role: 'member' },
  { name: 'Tove Aas', email: 'tove.aas@example.com', role: 'admin' },
  { name: 'Henri Okoye', email: 'henri.okoye@example.com', role: 'member' },
  { ...MARA, role: 'admin' },
  { ...MARA, role: 'admin' },
  { ...MARA, role: 'member' },
]

/** The role is fixed: a pick changes nothing. */
function SelectRole({ value }: { value: Role }) {
  return (
    <Select.Root value={value}>
      <Select.TriggerButton aria-label="Role" size="xs" variant="outline" ghost className="w-full" />
      <Select.Content>
        {Object.entries(ROLES).map(([role, name]) => (
          <Select.Item key={role} value={role} size="xs">
            {name}
          </Select.Item>
        ))}
      </Select.Content>
    </Select.Root>
  )
}

const compareBy = (text: (person: Person) => string) => (a: TableRow<Person>, b: TableRow<Person>) =>
  text(a.original).localeCompare(text(b.original))

const column = tableColumns<Person>()
const options: DataTableOptions<Person> = {
  data: PEOPLE,
  columns: [
    column.accessor(({ name, email }) => ({ name, email }), {
      id: 'Name',
      header: () => 'Name ',
      sortFn: compareBy((person) => person.name),
      cell: (cell) => {
        const { name, email } = cell.getValue()
        return (
          <IconTitleSubtitle
            icon={<InitialsCircle size="sm" fullName={name} userId={email} />}
            title={name}
            subtitle={<EmailLink email={email} />}
          />
        )
      },
    }),
    column.accessor('role', {
      id: 'Role',
      header: () => 'Role',
      sortFn: compareBy((person) => ROLES[person.role]),
      cell: (cell) => <SelectRole value={cell.getValue()} />,
    }),
    column.display({
      id: 'Actions',
      header: () => '',
      enableSorting: false,
      cell: () => (
        <Button size="xs" variant="link" color="secondary">
          Disable user
        </Button>
      ),
    }),
  ],
}
const noPeople = { ...options, data: [] }

export default function Tables({ id }: SectionProps) {
  const [search, setSearch] = useState('')
  return (
    <Section title="Tables" id={id}>
      <div className="max-w-[900px]">
        <div className="flex max-w-xs">
          <TableSearch searchString={search} setSearchString={setSearch} placeholder="Search users" />
        </div>
        <TableContainer>
          <DataTable options={options} columnWidths={{ Role: 180, Actions: 120 }} className="min-w-[560px]" />
        </TableContainer>
        <Heading title="Loading, empty" />
        <div className="grid gap-6 sm:grid-cols-3">
          <div>
            <DataTable options={noPeople} isLoading />
          </div>
          <div>
            <DataTable options={noPeople} />
          </div>
          <div>
            <DataTable
              options={noPeople}
              placeholder={
                <TablePlaceholder title="No documents" subtitle="Documents that you open are listed here." />
              }
            />
          </div>
        </div>
      </div>
    </Section>
  )
}

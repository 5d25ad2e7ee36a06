/*
 * Shows a sortable table of people whose columns can be reordered by dragging, followed by tables
 * in their loading and empty states. All of them share one set of column definitions. A context
 * tells the column titles whether they stand inside the draggable table. There, a drag changes the
 * list of column ids, from which the sorted columns are worked out again and handed to the table.
 */
import { createContext, useContext, useMemo, useState } from 'react'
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
import { DragReorder } from '@/ui/kit/drag/drag-reorder'
import { useReorderedList } from '@/ui/kit/drag/use-reordered-list'
import { Select } from '@/ui/kit/select/select'
import { Heading, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'table',
  title: 'Table',
  words: 'DataTable TableSearch TablePlaceholder DragReorder sort columns',
}

const ROLES = {
  ao: 'Account Owner',
  admin: 'Admin',
  member: 'Member',
}
/**
 * Taken from the keys above, so a new role needs just one entry there to be allowed in the data
 * and offered in the select.
 */
type Role = keyof typeof ROLES

interface Person {
  name: string
  email: string
  role: Role
}

/**
 * Appears in four rows, two of them identical, so neither name nor email can identify a row.
 */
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

/**
 * Builds a row comparison from a function that picks the text. Roles are compared by their label,
 * not their key: "Account Owner" comes before "Admin", whereas the key "ao" would come after
 * "admin".
 */
const compareBy = (text: (person: Person) => string) => (a: TableRow<Person>, b: TableRow<Person>) =>
  text(a.original).localeCompare(text(b.original))

/**
 * False by default, so the empty tables, which use the same headers without a DragReorder around
 * them, show plain titles.
 */
const OrderedContext = createContext(false)

/** A column is dragged by its title; over the head of another one, it takes that one's place. */
function ColumnTitle({ id }: { id: string }) {
  // Outside the draggable table the id is returned as text. Inside it, the node measured for the
  // drag is the whole header cell, found by going up to the nearest th, since the title alone is
  // smaller than its column.
  if (!useContext(OrderedContext)) return id
  return (
    <DragReorder.Item
      value={id}
      component="span"
      axis="x"
      boxOffset={0}
      placeholderComponent="span"
      placeholderStyle={{ display: 'inline-block' }}
      getBoxNode={(node) => node?.closest('th') ?? null}
    >
      <DragReorder.Grip component="span" className="block rounded-sm bg-back-100 p-1">
        {id}
      </DragReorder.Grip>
    </DragReorder.Item>
  )
}

const column = tableColumns<Person>()
/**
 * Defined outside the components, so the column objects keep their identity between renders. The
 * first accessor returns an object, which has no natural order, so sorting reads the name from the
 * original row instead.
 */
const options: DataTableOptions<Person> = {
  data: PEOPLE,
  columns: [
    column.accessor(({ name, email }) => ({ name, email }), {
      id: 'Name',
      header: () => <ColumnTitle id="Name" />,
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
      header: () => <ColumnTitle id="Role" />,
      sortFn: compareBy((person) => ROLES[person.role]),
      cell: (cell) => <SelectRole value={cell.getValue()} />,
    }),
    column.display({
      id: 'Actions',
      // An empty title rather than a ColumnTitle, so this column offers nothing to drag.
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

/**
 * The id is optional in the column type; the default gives the callers a string in every case.
 */
const idOf = ({ id = '' }: { id?: string }) => id

/** The last column has no title to drag it by, and stays the last. */
function PeopleTable() {
  // Holds the ids of the draggable columns, at first Name and Role. Actions is cut off by the
  // slice and never enters the order.
  const [order, setOrder] = useState<readonly string[]>(options.columns.slice(0, -1).map(idOf))
  const [ids, handlers] = useReorderedList(order, setOrder)
  const columns = useMemo(() => {
    // An id that is not in the list gets the list's length, one more than the last index. After a
    // swap Role is 0, Name 1 and Actions 2. Without this, indexOf would give -1 and put Actions
    // first.
    const place = (id: string) => (ids.includes(id) ? ids.indexOf(id) : ids.length)
    // Sorts a copy. An in-place sort would change the shared options, which the empty tables use
    // as well.
    return options.columns.toSorted((x, y) => place(idOf(x)) - place(idOf(y)))
  }, [ids])
  return (
    <DragReorder {...handlers}>
      <OrderedContext value>
        <DataTable
          options={{ ...options, columns }}
          columnWidths={{ Role: 180, Actions: 120 }}
          className="min-w-[560px]"
        />
      </OrderedContext>
    </DragReorder>
  )
}

export default function Tables({ id }: SectionProps) {
  const [search, setSearch] = useState('')
  return (
    <Section title="Tables" id={id}>
      <div className="max-w-[900px]">
        <div className="flex max-w-xs">
          <TableSearch searchString={search} setSearchString={setSearch} placeholder="Search users" />
        </div>
        <TableContainer>
          <PeopleTable />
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

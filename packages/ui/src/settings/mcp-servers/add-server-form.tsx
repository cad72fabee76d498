/*
 * Collects the details of a new tool server and hands them to the parent, which sends the request
 * and reports the result. The fields live in one state object. On submit, name and address are
 * trimmed, the chosen project is turned into a scope, and a callback goes along that clears sent
 * input once the parent calls it.
 */
import type { MethodParams, ProjectView } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { Button, fieldClass, Labelled, withoutSent } from '../../kit'
import { MCP_UI } from './texts'

type Props = {
  projects: readonly ProjectView[]
  /** Any action of the section is running. */
  busy: boolean
  /**
   * The add request itself is running. This shows the loading text on the button, while `busy`
   * only disables it.
   */
  adding: boolean
  onAdd: (server: MethodParams<'mcp.add'>, added: () => void) => void
}

export const AddServerForm = ({ projects, busy, adding, onAdd }: Props) => {
  // An empty `projectId` stands for all projects and matches the first option of the scope list.
  const [form, setForm] = useState({ name: '', url: '', transport: 'http', projectId: '' })
  // Ties an input or select to the form field of the same name, so a key must exist in the state
  // above.
  const fieldProps = (key: keyof typeof form) => ({
    value: form[key],
    // Builds on the latest state instead of the rendered one, so a change to one field cannot undo
    // a change to another.
    onChange: ({ target: { value } }: { target: { value: string } }) =>
      setForm((now) => ({ ...now, [key]: value })),
    className: fieldClass('h-9 font-normal'),
  })
  // The submit button tests these trimmed values, so a name made of spaces counts as empty.
  const server = { name: form.name.trim(), url: form.url.trim(), transport: form.transport }
  // Project "p1" gives the local scope with that id; an empty choice gives the user scope and no
  // `projectId` at all.
  const scope = form.projectId ? { scope: 'local', projectId: form.projectId } : { scope: 'user' }

  const submit = (event: FormEvent) => {
    event.preventDefault()
    // Runs only after the server was added, so a failed attempt keeps the input. The person may
    // have typed on in the meantime, so `withoutSent` gets the current form together with the name
    // and address as they stood at submit, untrimmed.
    onAdd({ ...server, ...scope }, () =>
      setForm((now) => withoutSent(now, { name: form.name, url: form.url })),
    )
  }
  return (
    <form onSubmit={submit} className="grid grid-cols-3 items-end gap-3">
      <Labelled label={MCP_UI.name}>
        <input
          {...fieldProps('name')}
          maxLength={64}
          spellCheck={false}
          placeholder={MCP_UI.namePlaceholder}
        />
      </Labelled>
      <Labelled label={MCP_UI.url} className="col-span-2">
        <input
          {...fieldProps('url')}
          maxLength={2048}
          spellCheck={false}
          placeholder={MCP_UI.urlPlaceholder}
        />
      </Labelled>
      <Labelled label={MCP_UI.transport}>
        <select {...fieldProps('transport')} aria-label={MCP_UI.transport}>
          <option value="http">HTTP</option>
          <option value="sse">SSE</option>
        </select>
      </Labelled>
      <div className="col-span-2 flex items-end gap-3">
        <Labelled label={MCP_UI.scope} className="flex-1">
          <select {...fieldProps('projectId')} aria-label={MCP_UI.scope}>
            <option value="">{MCP_UI.everywhere}</option>
            {projects.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </select>
        </Labelled>
        <Button
          type="submit"
          variant="primary"
          size="lg"
          disabled={busy || !server.name || !server.url}
          loading={adding && MCP_UI.adding}
        >
          {MCP_UI.add}
        </Button>
      </div>
    </form>
  )
}

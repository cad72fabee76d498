/*
 * Lists the configured tool servers and lets the person add, sign in to or remove one. The three
 * actions go through one `run`, which shares a busy key and a note and is given `reload` to
 * refresh the list. Busy keys name the action and the server, so the matching button can show its
 * progress while the others are merely disabled. Removing first puts a question into state, and
 * the request starts from the answer to that question.
 */
import type { MethodParams } from '@pelmoria/contract'
import { useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { Button, Confirm, Notice, type Question, rovingList } from '../../kit'
import { Footnote, NoRows, Row, Rows, Section } from '../parts'
import { atPc, projectName, type SectionProps, type SettingsSection } from '../settings-section'
import { useAction } from '../use-action'
import { AddServerForm } from './add-server-form'
import { isRemote, type ListedServer, serverKey } from './added-server'
import { MCP_UI } from './texts'

/**
 * Leaves `projectId` out of the request for a server without a project, instead of sending null.
 */
const identify = ({ name, projectId }: ListedServer) => (projectId === null ? { name } : { name, projectId })

/** The person's own tool servers in the Claude program's configuration. */
const McpServersSection = ({ client, projects }: SectionProps) => {
  const { answer, problem, reload } = useAnswer(
    client,
    'mcp.list',
    {},
    ({ type }) => type === 'project.changed',
  )
  const { busy, note, run } = useAction(reload)
  const [question, setQuestion] = useState<Question>()
  // Must stay below the hooks, because React needs the same hooks to run on each render. A failed
  // request hides the section even if an earlier answer exists.
  if (!answer || problem !== undefined) return null

  // `added` clears the form and is called only when the request succeeds. `void` drops the result,
  // so unlike a sign-in this action returns no success note.
  const add = (server: MethodParams<'mcp.add'>, added: () => void) =>
    run('add', async () => void (await client.call('mcp.add', server).then(added)), MCP_UI.failed)
  // The busy key must be built exactly as in `row`, which compares against it. A user-scope server
  // named "docs" gives "login:user::docs".
  const login = (server: ListedServer) =>
    run(
      `login:${serverKey(server)}`,
      async () => {
        await client.call('mcp.login', identify(server))
        return { tone: 'done', children: MCP_UI.loggedIn(server.name) }
      },
      MCP_UI.failed,
    )
  // Sends the scope as well, since the same name can occur in more than one scope, as `serverKey`
  // also assumes.
  const remove = (server: ListedServer) =>
    run(
      `remove:${serverKey(server)}`,
      async () => void (await client.call('mcp.remove', { ...identify(server), scope: server.scope })),
      MCP_UI.failed,
    )
  // Keeps the server inside the closure, so confirming removes the one that was asked about even
  // if the list has been reloaded since.
  const askToRemove = (server: ListedServer) =>
    setQuestion({ text: MCP_UI.removeConfirm(server.name), answer: MCP_UI.remove, run: () => remove(server) })

  // Any running action disables the buttons of all rows. Servers that are not remote get no
  // sign-in button, and their note is a fixed text instead of transport and address.
  const row = (server: ListedServer) => (
    <Row
      key={serverKey(server)}
      name={
        <span>
          {server.name}{' '}
          <span className="font-normal text-muted-foreground">
            · {server.projectId === null ? MCP_UI.everywhere : projectName(projects, server.projectId)}
          </span>
        </span>
      }
      note={isRemote(server) ? `${server.transport.toUpperCase()} · ${server.url}` : MCP_UI.command}
      actions={
        <>
          {isRemote(server) && (
            <Button
              size="sm"
              disabled={busy !== undefined}
              loading={busy === `login:${serverKey(server)}` && MCP_UI.loggingIn}
              onClick={() => login(server)}
            >
              {MCP_UI.login}
            </Button>
          )}
          <Button
            variant="ghost"
            size="sm"
            disabled={busy !== undefined}
            className="text-danger"
            onClick={() => askToRemove(server)}
          >
            {MCP_UI.remove}
          </Button>
        </>
      }
    />
  )

  // Without an `account`, the footnote falls back to the `ownAccount` text. The add form stays
  // available when the list is empty.
  const { account, servers } = answer
  return (
    <Section id={mcpServersSection.id} title={MCP_UI.title} lead={MCP_UI.lead}>
      <div className="flex flex-col gap-2">
        <Footnote>
          {account ? MCP_UI.account(account.label, account.emailMasked) : MCP_UI.ownAccount}
        </Footnote>
        {servers.length === 0 ? (
          <NoRows>{MCP_UI.none}</NoRows>
        ) : (
          <Rows ref={rovingList}>{servers.map(row)}</Rows>
        )}
      </div>
      <AddServerForm projects={projects} busy={busy !== undefined} adding={busy === 'add'} onAdd={add} />
      <Footnote>{MCP_UI.connectorsNote}</Footnote>
      {note && <Notice {...note} />}
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </Section>
  )
}

/**
 * `isShown` hands the shared `atPc` check over as a function, so this section does not test the
 * condition itself.
 */
export const mcpServersSection: SettingsSection = {
  id: 'mcp-servers',
  isShown: atPc,
  body: McpServersSection,
}

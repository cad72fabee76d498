import type { TodoItem } from '@pelmoria/contract'
import { ACCOUNT_COPY, CHAT_COPY, lacks, PROVIDER_UI, WorkflowSection } from '../../chat'
import { BusyDot, CheckIcon, classes, EmptyState, tooltip } from '../../kit'
import { Fact } from '../fact'
import { fileName } from '../file-name'
import type { RailProps } from '../rail-tab'
import { TODO_COPY } from './texts'

/** The agent's to-do list, where it works and what it made. */
export const TodoBody = ({ chat, pcName = CHAT_COPY.thisPc }: RailProps) => {
  const { todos, activity, createdFiles, accounts, accountId, messages } = chat.state
  const account = accounts.find(({ id }) => id === accountId)
  const accountNotes = messages.filter(({ meta }) => meta?.kind === 'switch' || meta?.kind === 'all-limited')
  const note = lacks(chat.view, 'todos') ? PROVIDER_UI.lacks.todos : undefined
  return (
    <div className="flex flex-col gap-5 text-sm">
      {todos.length > 0 ? (
        <div>
          <p className="text-xs text-muted-foreground">
            {TODO_COPY.count(todos.filter(({ status }) => status === 'completed').length, todos.length)}
          </p>
          {note ? <EmptyState>{note}</EmptyState> : <Todos todos={todos} />}
        </div>
      ) : (
        <EmptyState>{note ?? TODO_COPY.empty}</EmptyState>
      )}
      <WorkflowSection view={chat.view} />
      <Fact name={TODO_COPY.workplace}>
        {pcName}
        {!lacks(chat.view, 'accountSwitch') && ` · ${ACCOUNT_COPY.name(account?.label)}`}
      </Fact>
      {activity && <Fact name={TODO_COPY.doingNow}>{activity}</Fact>}
      <Fact name={TODO_COPY.madeFiles}>
        {createdFiles.length === 0
          ? TODO_COPY.madeFilesNone
          : createdFiles.map((path) => (
              <span key={path} {...tooltip(path)} className="block truncate">
                {fileName(path)}
              </span>
            ))}
      </Fact>
      {accountNotes.length > 0 && (
        <Fact name={ACCOUNT_COPY.history}>
          {accountNotes.map(({ id, ts, text }) => (
            <p key={id}>
              {new Date(ts).toTimeString().slice(0, 5)} {text.split(' · ')[0]}
            </p>
          ))}
        </Fact>
      )}
    </div>
  )
}

const Todos = ({ todos }: { todos: TodoItem[] }) => (
  <ul className="mt-2 flex flex-col gap-2">
    {todos.map(({ id, subject, status }) => (
      <li key={id} aria-label={`${subject} · ${TODO_COPY.status[status]}`} className="flex gap-2.5">
        <TodoMark status={status} />
        <span
          className={classes(
            status === 'completed' && 'text-muted-foreground line-through',
            status === 'in_progress' && 'font-medium',
          )}
        >
          {subject}
        </span>
      </li>
    ))}
  </ul>
)

const TodoMark = ({ status }: Pick<TodoItem, 'status'>) => (
  <span
    aria-hidden="true"
    className={classes(
      'mt-0.5 grid size-4 shrink-0 place-items-center rounded-full border',
      status === 'completed'
        ? 'border-transparent bg-accent text-primary-foreground'
        : 'border-muted-foreground',
    )}
  >
    {status === 'completed' && <CheckIcon size={12} strokeWidth={3} />}
    {status === 'in_progress' && <BusyDot />}
  </span>
)

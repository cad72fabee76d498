import { ListChecksIcon, lazyComponent } from '../../kit'
import type { RailTab } from '../rail-tab'
import { RAIL_LABEL } from '../texts'
import { useFirstTodos } from './use-first-todos'
import { useOpenTabForWorkflows } from './use-workflows'

export const todosTab: RailTab = {
  id: 'todos',
  label: RAIL_LABEL.todos,
  icon: ListChecksIcon,
  useStatus({ client, chat }, open) {
    useFirstTodos(client, chat.state, open)
    useOpenTabForWorkflows(chat, open)
    const running = chat.view?.workflows.some(({ status }) => status === 'running')
    return { offered: true, mark: running ? 'busy' : undefined }
  },
  body: lazyComponent(async () => (await import('./todo-body')).TodoBody),
}

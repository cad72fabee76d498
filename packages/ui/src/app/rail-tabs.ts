import { FolderIcon, InfoIcon, LayersIcon, ListChecksIcon, MessageQuestionIcon } from '../kit'
import { BackgroundTab } from '../rail/background/background-tab'
import { FilesTab } from '../rail/files/files-tab'
import { InfoTab } from '../rail/info/info-tab'
import type { RailTab } from '../rail/rail-tab'
import { noSideQuestions, SideQuestions } from '../rail/side/side-questions'
import { RAIL_LABEL } from '../rail/texts'
import { TodoBody } from '../rail/todos/todo-body'

/** The tools beside a conversation, in the order of their buttons. */
export const TABS: RailTab[] = [
  {
    id: 'todos',
    label: RAIL_LABEL.todos,
    icon: ListChecksIcon,
    offered: () => true,
    busy: ({ chat }) => chat.view?.workflows.some(({ status }) => status === 'running') === true,
    body: TodoBody,
  },
  {
    id: 'files',
    label: RAIL_LABEL.files,
    icon: FolderIcon,
    offered: () => true,
    marked: ({ chat }) => chat.state.createdFiles.length > 0,
    body: FilesTab,
  },
  {
    id: 'side',
    label: RAIL_LABEL.side,
    icon: MessageQuestionIcon,
    offered: ({ chat }) => chat.state.key !== null,
    lacking: noSideQuestions,
    body: SideQuestions,
  },
  {
    id: 'tasks',
    label: RAIL_LABEL.tasks,
    icon: LayersIcon,
    offered: ({ chat, openSubagent }) => chat.state.key !== null && openSubagent !== undefined,
    body: BackgroundTab,
  },
  {
    id: 'info',
    label: RAIL_LABEL.info,
    icon: InfoIcon,
    offered: ({ project }) => project !== undefined,
    body: InfoTab,
  },
]

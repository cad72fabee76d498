/*
 * Loads the tool choices of the projects and of the assistant, shows them as one list of groups
 * and saves each switch as it is flipped. Both reloads are handed to `useAction`, whose `note` is
 * shown below the list.
 */
import type { EngineEvent } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { Notice, rovingList } from '../../kit'
import { Rows, Section } from '../parts'
import { atPc, type SectionProps, type SettingsSection } from '../settings-section'
import { useAction } from '../use-action'
import { TOOLS_COPY } from './texts'
import { ToolGroup } from './tool-group'

const changesProjects = ({ type }: EngineEvent) => type === 'project.changed'

/** Which tool servers the assistant and each project give to their new conversations. */
const ProjectToolsSection = ({ client }: SectionProps) => {
  const list = useAnswer(client, 'project.list', {}, changesProjects)
  // The assistant is fetched by its own fixed id and joined with the project list below.
  const assistant = useAnswer(client, 'project.toolsOf', { id: 'zun' }, changesProjects)
  const { note, run } = useAction(() => Promise.all([list.reload(), assistant.reload()]))
  // Waits for the call but drops its answer. A tool switch sends just the tool that changed, for
  // example `{ browser: true }`, and not the whole set.
  const save = (call: Promise<unknown>) => run('set', async () => void (await call), TOOLS_COPY.failed)

  // The assistant comes first. An answer that has not arrived adds nothing, so the section appears
  // as soon as either answer brings an entry.
  const views = [...(assistant.answer ? [assistant.answer.project] : []), ...(list.answer?.projects ?? [])]
  if (views.length === 0) return null
  return (
    <Section id={projectToolsSection.id} title={TOOLS_COPY.title} lead={TOOLS_COPY.lead}>
      <Rows ref={rovingList}>
        {views.map((project) => (
          <ToolGroup
            key={project.id}
            project={project}
            onTool={(tool, on) =>
              save(client.call('project.setTools', { id: project.id, tools: { [tool]: on } }))
            }
            onConnectors={(claudeAi) =>
              save(client.call('project.setConnectors', { id: project.id, claudeAi }))
            }
          />
        ))}
      </Rows>
      {note && <Notice {...note} />}
    </Section>
  )
}

export const projectToolsSection: SettingsSection = {
  id: 'project-tools',
  isShown: atPc,
  body: ProjectToolsSection,
}

/*
 * Shows one row for each graph in the harness status and matches it by project id with that
 * project's lesson library. Opening a row mounts `Lessons`, which sends its own `harness.lessons`
 * request, so lesson texts are fetched only for the open project. The count in the row comes from
 * the status and the texts from that second request, so dropping a lesson has to reload both.
 */
import type { HarnessStatus } from '@pelmoria/contract'
import { useState } from 'react'
import { olderPc } from '../../client/older-pc'
import { useAnswer } from '../../client/use-answer'
import { Button, Notice, rovingList } from '../../kit'
import { Footnote, Group, NoRows, Row, Rows } from '../parts'
import { projectName, type SectionProps } from '../settings-section'
import { graphLine } from './status-lines'
import { HARNESS_COPY as COPY } from './texts'
import { type Harness, mayChangeHarness } from './use-harness'

type Props = Pick<SectionProps, 'client' | 'shell' | 'projects'> & { status: HarnessStatus; harness: Harness }

/** Each project's code graph and lessons. */
export const ProjectList = ({ client, shell, projects, status, harness }: Props) => {
  // Holds a single project id, so opening one row closes the row that was open before.
  const [openId, setOpenId] = useState<string>()
  return (
    <Group title={COPY.graphsTitle}>
      <Rows ref={rovingList}>
        {status.graphs.map((graph) => {
          const { projectId } = graph
          // Older PCs do not report lessons.
          const library = status.lessons?.find((one) => one.projectId === projectId)
          // A project without a library counts as 0 lessons, which hides the show button and makes
          // `graphLine` say there are none.
          const count = library?.count ?? 0
          // Does not look at `count`: when the last lesson is dropped, the row stays open and
          // `Lessons` can show its empty text.
          const open = openId === projectId
          return (
            <Row
              key={projectId}
              name={projectName(projects, projectId)}
              note={graphLine(graph, count)}
              actions={
                <>
                  {graph.state !== 'building' && status.graphify.installed && (
                    <Button onClick={() => harness.buildGraph(projectId)}>{COPY.rebuild}</Button>
                  )}
                  {count > 0 && (
                    <Button aria-expanded={open} onClick={() => setOpenId(open ? undefined : projectId)}>
                      {open ? COPY.hideLessons : COPY.showLessons}
                    </Button>
                  )}
                  {shell && library && (
                    <Button onClick={() => shell.openPath(library.dir)}>{COPY.openLessons}</Button>
                  )}
                </>
              }
            >
              {open && <Lessons client={client} projectId={projectId} harness={harness} />}
            </Row>
          )
        })}
      </Rows>
    </Group>
  )
}

/**
 * `dropLesson` handles its own failure and reloads the status before the `then` here reloads this
 * list. The list is therefore fetched again after a failed drop too.
 */
const Lessons = ({
  client,
  projectId,
  harness,
}: Pick<Props, 'client' | 'harness'> & { projectId: string }) => {
  // Uses the same event filter as the requests in `useHarness`, so the lessons and the counts
  // follow the same events.
  const { answer, problem, reload } = useAnswer(client, 'harness.lessons', { projectId }, mayChangeHarness)
  // A problem hides an earlier answer, so the failure notice does not stand beside an old list.
  // While no answer has come, `lessons` is undefined rather than empty, which keeps the "none
  // left" text away until an empty list has really arrived.
  const lessons = problem === undefined ? answer?.lessons : undefined
  return (
    <>
      <Footnote>{COPY.lessonsLead}</Footnote>
      {problem !== undefined && (
        <Notice tone="failed">{olderPc({ message: problem }) ? COPY.lessonsOld : COPY.lessonsFailed}</Notice>
      )}
      {lessons?.length === 0 && <NoRows>{COPY.lessonsGone}</NoRows>}
      {!!lessons?.length && (
        <Rows>
          {lessons.map(({ name, cue, lesson, date }) => (
            <Row
              key={name}
              name={<b className="font-semibold">{cue}</b>}
              note={
                <>
                  {lesson && <p>{lesson}</p>}
                  <time className="text-xs">{date}</time>
                </>
              }
              actions={
                <Button onClick={() => harness.dropLesson(projectId, name).then(reload)}>
                  {COPY.dropLesson}
                </Button>
              }
            />
          ))}
        </Rows>
      )}
    </>
  )
}

import type { EngineClient, EngineEvent, ProjectView } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { MarkdownLink } from '../../chat'
import { useAnswer } from '../../client/use-answer'
import { GithubAccess, isGithubChange, useGithub } from '../../github'
import { GITHUB_COPY } from '../../github/texts'
import { ExternalIcon, PullRequestIcon } from '../../kit'
import { Fact } from '../fact'
import type { RailProps } from '../rail-tab'
import { GithubTeam } from './github-team'
import { INFO_COPY } from './texts'

/** The project's folder and its state on GitHub. */
export const InfoTab = ({ client, project, chat }: RailProps) =>
  project && (
    <div className="flex flex-col gap-5 text-sm">
      <Fact name={INFO_COPY.project}>
        <p className="font-medium">{project.name}</p>
        <p className="text-xs break-all text-muted-foreground">{project.dir}</p>
      </Fact>
      <Fact name={GITHUB_COPY.title}>
        <ProjectOnGithub
          key={project.github?.repo}
          client={client}
          project={project}
          sessionKey={chat.state.key}
        />
      </Fact>
      <GithubTeam client={client} />
    </div>
  )

interface OnGithub {
  client: EngineClient
  project: ProjectView
  sessionKey: string | null
}

const ProjectOnGithub = ({ client, project, sessionKey }: OnGithub) => {
  const github = useGithub(client)
  const question = github.status?.login ? { projectId: project.id } : null
  // The agent may have put the project on GitHub, changed to another branch or opened a pull request.
  const mayChangeInfo = (event: EngineEvent) =>
    isGithubChange(event) || (event.type === 'turn.ended' && event.sessionKey === sessionKey)
  const info = useAnswer(client, 'github.repoInfo', question, mayChangeInfo).answer?.info
  const remote = info === undefined ? project.github : info
  const openPrs = info?.openPrs ?? []
  return (
    <GithubAccess github={github}>
      {({ site }) =>
        remote ? (
          <>
            <Link href={`${site}/${remote.repo}`} icon={<ExternalIcon size={14} />}>
              {GITHUB_COPY.repo(remote.repo, remote.branch)}
            </Link>
            <p className="mt-4 text-xs text-muted-foreground">{GITHUB_COPY.openPrs(openPrs.length)}</p>
            {openPrs.map(({ number, title, url }) => (
              <Link key={number} href={url} icon={<PullRequestIcon size={14} />}>
                {`#${number} ${title}`}
              </Link>
            ))}
          </>
        ) : (
          <p>{GITHUB_COPY.noRepo}</p>
        )
      }
    </GithubAccess>
  )
}

const Link = ({ href, icon, children }: { href: string; icon: ReactNode; children: string }) => (
  <MarkdownLink
    href={href}
    className="-mx-2 mt-1 flex items-start gap-2 rounded-lg px-2 py-1 hover:bg-muted [&>svg]:mt-0.75 [&>svg]:shrink-0 [&>svg]:text-muted-foreground"
  >
    {icon}
    <span className="min-w-0">{children}</span>
  </MarkdownLink>
)

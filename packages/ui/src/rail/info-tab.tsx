import type { EngineClient, ProjectView } from '@pelmoria/contract'
import type { ReactNode } from 'react'
import { MarkdownLink } from '../chat'
import { useAnswer } from '../client/use-answer'
import { GithubAccess, isGithubChange, useGithub } from '../github'
import { ExternalIcon, PullRequestIcon } from '../kit'
import { UI } from '../texts'
import { Fact } from './fact'
import type { RailProps } from './rail-tab'

/** Where the project lies, and what is open for it on GitHub. */
export const InfoTab = ({ client, project }: RailProps) =>
  project && (
    <div className="flex flex-col gap-5 text-sm">
      <Fact name={UI.infoProject}>
        <p className="font-medium">{project.name}</p>
        <p className="text-xs break-all text-muted-foreground">{project.dir}</p>
      </Fact>
      <Fact name={UI.github.title}>
        <ProjectOnGithub key={project.github?.repo} client={client} project={project} />
      </Fact>
    </div>
  )

const ProjectOnGithub = ({ client, project }: { client: EngineClient; project: ProjectView }) => {
  const github = useGithub(client)
  const remote = project.github
  const question = remote && github.status?.login ? { projectId: project.id } : null
  const { openPrs = [] } = useAnswer(client, 'github.repoInfo', question, isGithubChange).answer?.info ?? {}
  return (
    <GithubAccess github={github}>
      {({ site }) =>
        remote ? (
          <>
            <Link href={`${site}/${remote.repo}`} icon={<ExternalIcon size={14} />}>
              {UI.github.repo(remote.repo, remote.branch)}
            </Link>
            <p className="mt-4 text-xs text-muted-foreground">{UI.github.openPrs(openPrs.length)}</p>
            {openPrs.map(({ number, title, url }) => (
              <Link key={number} href={url} icon={<PullRequestIcon size={14} />}>
                {`#${number} ${title}`}
              </Link>
            ))}
          </>
        ) : (
          <p>{UI.github.noRepo}</p>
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

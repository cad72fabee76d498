import type { CheckedConversation } from './checked-conversation'
import { isDocument } from './exposed-work'
import type { PermissionDeps } from './permission-deps'
import { ShellPaths } from './shell-paths'
import { writtenPath } from './tool-input'
import { SHELL_TOOLS, WRITE_TOOLS } from './tool-names'

/** The files that a conversation's agents write while nobody watches them. */
export class UnwatchedWrites {
  /** Documents of the person's that the agents are writing now. */
  private readonly open = new Set<string>()

  constructor(
    private readonly conversation: CheckedConversation,
    private readonly deps: PermissionDeps,
  ) {}

  /** The files that a call would write, as it names them. */
  filesOf(tool: string, input: unknown): string[] {
    if (WRITE_TOOLS.includes(tool)) return [writtenPath(input)]
    if (!SHELL_TOOLS.includes(tool)) return []
    return new ShellPaths(tool, input, this.conversation.cwd, this.deps.secrets).writtenFiles()
  }

  /** The person's documents, outside all projects, that a call would write. */
  documentsOf(tool: string, input: unknown): string[] {
    const { projectFolders, secrets } = this.deps
    const files = this.filesOf(tool, input)
    if (files.length === 0) return []
    const place = { secrets, projects: projectFolders?.() ?? [] }
    return files.map((file) => this.realPath(file)).filter((file) => isDocument(file, place))
  }

  /** Whether unwatched work may replace this document of the person's. */
  mayReplace(file: string): boolean {
    return this.open.has(file) || this.deps.approvalSettings.documents.mayReplace(file)
  }

  /** Called when a call is about to run. The person's own documents that it changes stay theirs. */
  begin(tool: string, input: unknown): void {
    for (const file of this.documentsOf(tool, input)) if (this.mayReplace(file)) this.open.add(file)
  }

  /** Remembers how the agents have left this document; without a file, all that they were writing. */
  end(file?: string): void {
    if (this.open.size === 0) return
    const ended = file === undefined ? [...this.open] : [this.realPath(file)]
    for (const one of ended) if (this.open.delete(one)) this.deps.approvalSettings.documents.remember(one)
  }

  private realPath(file: string): string {
    const { paths } = this.deps.secrets
    return paths.real(paths.resolve(this.conversation.cwd, file))
  }
}

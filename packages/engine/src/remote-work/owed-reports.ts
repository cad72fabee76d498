import type { Core } from '../core'
import type { AppPost } from './app-mailboxes'
import { type ReportStatus, truncate } from './envelope'
import type { ReceivedRow, ReceivedRows } from './received-rows'

/** The reports on received work. Each is stored first, and resent until the daemon has accepted it. */
export class OwedReports {
  private readonly sending = new Map<number, Promise<void>>()

  constructor(
    private readonly core: Pick<Core, 'clock' | 'log'>,
    private readonly rows: ReceivedRows,
    private readonly post: AppPost,
  ) {}

  /** Stores the report, unless the work has one already. */
  store({ id, request }: ReceivedRow, status: ReportStatus, answer: string): void {
    this.rows.setReport.run(status, truncate({ type: 'report', request, status, answer }), id)
  }

  /** Stores the report and tries to send it. */
  report(row: ReceivedRow, status: ReportStatus, answer: string): void {
    this.store(row, status, answer)
    this.sendOwed(row.id)
  }

  async flushReports(): Promise<void> {
    for (const { id } of this.rows.owedReports.all()) await this.sendOwed(id)
  }

  /** Never rejects. The next `flushReports` retries what could not be sent. */
  sendOwed(id: number): Promise<void> {
    const sending = this.sending.get(id) ?? this.send(id).finally(() => this.sending.delete(id))
    this.sending.set(id, sending)
    return sending
  }

  /** Resolves when no report is being sent. */
  allSent(): Promise<unknown> {
    return Promise.all(this.sending.values())
  }

  private async send(id: number): Promise<void> {
    const { clock, log } = this.core
    const row = this.rows.byId.get(id)
    if (!row?.report_status || row.reported_at !== null) return
    const { request, report_status: status } = row
    try {
      await this.post.send(row.from_address, {
        type: 'report',
        request,
        status,
        answer: row.report_answer ?? '',
      })
      this.rows.setReported.run(clock.now(), id)
      log('remote.reported', null, { request, status })
    } catch (error) {
      log('remote.report-failed', null, { request, error: String(error) })
    }
  }
}

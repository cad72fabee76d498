import { WebSocket } from 'ws'

const MB = 2 ** 20

/** The process of a started application that runs with "--inspect". */
export class EngineProcess {
  private calls = 0

  private constructor(private readonly socket: WebSocket) {}

  /** `output` is what the application has written so far, the inspector's address among it. */
  static async in(output: string): Promise<EngineProcess> {
    const socket = new WebSocket(String(/Debugger listening on (ws:\S+)/.exec(output)?.[1]))
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    return new EngineProcess(socket)
  }

  /** What it holds once nothing is left to collect, in MB: all of it, and what JavaScript objects take. */
  async memory(): Promise<{ all: number; heap: number }> {
    await this.send('HeapProfiler.collectGarbage')
    const { result } = await this.send<{ result: { value: NodeJS.MemoryUsage } }>('Runtime.evaluate', {
      expression: 'process.memoryUsage()',
      returnByValue: true,
    })
    return { all: Math.round(result.value.rss / MB), heap: Math.round(result.value.heapUsed / MB) }
  }

  /** The application does not end while somebody is connected. */
  close(): void {
    this.socket.close()
  }

  private send<Result>(method: string, params = {}): Promise<Result> {
    const id = ++this.calls
    return new Promise((resolve) => {
      const listen = (data: unknown) => {
        const answer = JSON.parse(String(data))
        if (answer.id !== id) return
        this.socket.off('message', listen)
        resolve(answer.result)
      }
      this.socket.on('message', listen)
      this.socket.send(JSON.stringify({ id, method, params }))
    })
  }
}

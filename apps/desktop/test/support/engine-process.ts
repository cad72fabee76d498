import { WebSocket } from 'ws'

const MB = 2 ** 20

/** The main process of a started application, which must run with "--inspect". */
export class EngineProcess {
  private calls = 0

  private constructor(private readonly socket: WebSocket) {}

  /** `output` is what the application has written so far. It contains the inspector's address. */
  static async connect(output: string): Promise<EngineProcess> {
    const socket = new WebSocket(String(/Debugger listening on (ws:\S+)/.exec(output)?.[1]))
    await new Promise((resolve, reject) => socket.once('open', resolve).once('error', reject))
    return new EngineProcess(socket)
  }

  /** Memory after a garbage collection, in MB: of the whole process, and of its JavaScript objects. */
  async memory(): Promise<{ all: number; heap: number }> {
    await this.send('HeapProfiler.collectGarbage')
    const { result } = await this.send<{ result: { value: NodeJS.MemoryUsage } }>('Runtime.evaluate', {
      expression: 'process.memoryUsage()',
      returnByValue: true,
    })
    return { all: Math.round(result.value.rss / MB), heap: Math.round(result.value.heapUsed / MB) }
  }

  /** Call this before ending the application, which does not exit while a debugger is connected. */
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

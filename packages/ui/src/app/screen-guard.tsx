import { Component, type ReactNode } from 'react'
import { FailedState, IconButton, surfaceClass, XIcon } from '../kit'
import { UI } from '../texts'
import { APP_COPY } from './texts'

interface Props {
  /** A new value ends the failed state. A screen that works is not remounted. */
  resetKey?: unknown
  /** Closes a side panel. After a failure, the panel's own close button is gone. */
  onClose?: () => void
  children: ReactNode
}

/** When a screen throws while rendering, shows the error in its place. The rest of the window keeps working. */
export class ScreenGuard extends Component<Props, { error: Error | null }> {
  override state = { error: null as Error | null }

  static getDerivedStateFromError = (error: Error) => ({ error })

  override componentDidUpdate(before: Props) {
    if (this.state.error && before.resetKey !== this.props.resetKey) this.setState({ error: null })
  }

  override render() {
    const { error } = this.state
    if (!error) return this.props.children
    return (
      <div className={surfaceClass('relative flex min-w-75 flex-1')}>
        <FailedState
          detail={error.message}
          retryLabel={APP_COPY.screenRetry}
          onRetry={() => this.setState({ error: null })}
        >
          {APP_COPY.screenFailed}
        </FailedState>
        {this.props.onClose && (
          <IconButton label={UI.close} onClick={this.props.onClose} className="absolute top-3 right-3">
            <XIcon size={16} />
          </IconButton>
        )}
      </div>
    )
  }
}

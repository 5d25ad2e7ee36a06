import { useState } from 'react'
import { UnexpectedError } from '@/core/errors'
import { ErrorBoundary } from '@/ui/failures/error-boundary'
import { Button, type ButtonProps } from '@/ui/kit/button/button'

const EXAMPLE = { isError: true, message: 'This is an example of a non-error object' }

const duringRendering = () => new UnexpectedError('This is an error thrown during rendering.').withData({ foo: 'bar' })
const withForeignCause = () =>
  new UnexpectedError('This is an UnexpectedError whose cause is no error.').withCause(EXAMPLE).withData({ foo: 'bar' })

const Danger = (props: ButtonProps) => (
  <Button plain color="danger" shape="pill" size="sm" className="text-xs" {...props} />
)

interface RenderingErrorProps extends ButtonProps {
  readonly make: () => Error
}

/** Fails while it is drawn: the boundary around it shows. */
function RenderingError({ make, ...rest }: RenderingErrorProps) {
  const [failure, setFailure] = useState<Error>()
  if (failure) throw failure
  return <Danger onClick={() => setFailure(make())} {...rest} />
}

/** Tries out how failures are reported and shown. */
export const ErrorTriggers = () => (
  <section className="flex flex-col gap-3 text-sm">
    <h3 className="font-semibold text-lg">Throw an error</h3>
    <p className="text-fore-200">These buttons try out the reporting of errors.</p>
    <div className="flex flex-wrap gap-2">
      <RenderingError make={duringRendering}>Throw Rendering Error</RenderingError>
      <RenderingError make={withForeignCause}>Throw UnexpectedError</RenderingError>
      <Danger
        onClick={() => {
          throw new Error('This is an error thrown in a callback.')
        }}
      >
        Throw Error in callback
      </Danger>
      <Danger onClick={() => void Promise.reject(new Error('This is an error from a rejected promise.'))}>
        Throw Error in promise
      </Danger>
    </div>
    <div className="flex flex-wrap gap-2">
      <div className="size-24">
        <ErrorBoundary variant="icon">
          <RenderingError make={duringRendering} shape="square" className="size-full whitespace-normal text-xs">
            Throw Rendering Error (icon)
          </RenderingError>
        </ErrorBoundary>
      </div>
      <div className="h-32 w-64">
        <ErrorBoundary variant="small">
          <RenderingError make={duringRendering} shape="square" className="size-full whitespace-normal text-xs">
            Throw Rendering Error (small)
          </RenderingError>
        </ErrorBoundary>
      </div>
    </div>
  </section>
)

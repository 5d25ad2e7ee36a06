import { StyledLogo } from '../icons/logo'
import { Button } from '../kit/button/button'
import { RouterLink } from '../kit/link'
import { View, type ViewProps } from '../kit/view'

type NotFoundViewProps = ViewProps<'div'> & { params?: unknown }

/** The page of addresses that lead nowhere. */
export function NotFoundView({ params: _, ...rest }: NotFoundViewProps) {
  return (
    <View style="bg-drop-1 full flex-center" {...rest}>
      <View style="flex flex-col items-center">
        <View style="flex-center justify-start text-shade-7 px-6 -mt-7 w-full">
          <StyledLogo width="100%" style="w-10 max-w-full" />
        </View>
        <View style="flex-center flex-col mt-7 pt-6">
          <View style="mb-6">
            <View.Text style="text-shade-7 text-xl">Oh-oh, looks like you got lost...</View.Text>
          </View>
          <Button asChild size="lg" variant="plain" color="primary" shape="pill">
            <RouterLink to="/">Go back home</RouterLink>
          </Button>
        </View>
      </View>
    </View>
  )
}

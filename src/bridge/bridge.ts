/*
 * Joins the member tables of the families into one and turns it into the object of functions that
 * a page calls. `createBridge` walks through `bridgeMembers` once, and `memberFunction` picks by
 * `kind` how an entry uses the transport: a request is invoked and answered, a message is sent
 * off, a subscription listens. The same table yields the types, so a member added to a family's
 * table shows up in both the object and `AppBridge`. Names must differ across the families,
 * because a later spread replaces an earlier entry of the same name without an error.
 */
import { adminMessagesMembers } from './admin-messages.ts'
import { adminModelsMembers } from './admin-models.ts'
import { adminRecipesMembers } from './admin-recipes.ts'
import { appMembers } from './app.ts'
import { appSettingsMembers } from './app-settings.ts'
import { appUpdateMembers } from './app-update.ts'
import { appVersionsMembers } from './app-versions.ts'
import { brandbookMembers } from './brandbook.ts'
import { brandBoardMembers } from './brand-board.ts'
import { brandBuildMembers } from './brand-build.ts'
import { brandInspirationMembers } from './brand-inspiration.ts'
import { brandPacksMembers } from './brand-packs.ts'
import { brandPatternsMembers } from './brand-patterns.ts'
import { brandRefinementMembers } from './brand-refinement.ts'
import { boardPlanMembers, brandRecordsMembers, brandsMembers } from './brands.ts'
import { charactersMembers } from './characters.ts'
import { clipboardMembers } from './clipboard.ts'
import { controlMembers } from './control.ts'
import { customRecipesMembers } from './custom-recipes.ts'
import { cutoutMembers } from './cutout.ts'
import { feedbackMembers } from './feedback.ts'
import { figmaMembers } from './figma.ts'
import { fontsMembers } from './fonts.ts'
import { gdriveMembers } from './gdrive.ts'
import { generationMembers } from './generation.ts'
import { gradeMembers } from './grade.ts'
import { gradePresetsMembers } from './grade-presets.ts'
import { mediaFolderMembers, mediaMembers, mediaUsersMembers } from './media.ts'
import { mockupMembers } from './mockup.ts'
import { onboardingMembers } from './onboarding.ts'
import { openrouterMembers } from './openrouter.ts'
import { openrouterKeysMembers } from './openrouter-keys.ts'
import { orchestrationsMembers } from './orchestrations.ts'
import { photoEditMembers } from './photo-edit.ts'
import { postPacksMembers } from './post-packs.ts'
import { shaderMembers } from './shader.ts'
import { shellMembers } from './shell.ts'
import {
  socialFormatsMembers,
  socialMembers,
  socialPicturesMembers,
  socialPostsMembers,
  socialWritingMembers,
} from './social.ts'
import { socialRenderMembers } from './social-render.ts'
import { stylesMembers } from './styles.ts'
import { telemetryMembers } from './telemetry.ts'
import { unsentMembers } from './unsent.ts'
import { upscaleMembers } from './upscale.ts'
import type { EventPayload } from './events.ts'
import type { MessageMember, RequestMember, SubscriptionMember } from './members.ts'

/** Everything that the interface and the main process can say to each other. */
export const bridgeMembers = {
  ...adminMessagesMembers,
  ...adminModelsMembers,
  ...adminRecipesMembers,
  ...appMembers,
  ...appSettingsMembers,
  ...appUpdateMembers,
  ...appVersionsMembers,
  ...brandbookMembers,
  ...boardPlanMembers,
  ...brandBoardMembers,
  ...brandBuildMembers,
  ...brandInspirationMembers,
  ...brandPacksMembers,
  ...brandPatternsMembers,
  ...brandRecordsMembers,
  ...brandRefinementMembers,
  ...brandsMembers,
  ...charactersMembers,
  ...clipboardMembers,
  ...controlMembers,
  ...customRecipesMembers,
  ...cutoutMembers,
  ...feedbackMembers,
  ...figmaMembers,
  ...fontsMembers,
  ...gdriveMembers,
  ...generationMembers,
  ...gradeMembers,
  ...gradePresetsMembers,
  ...mediaFolderMembers,
  ...mediaMembers,
  ...mediaUsersMembers,
  ...mockupMembers,
  ...onboardingMembers,
  ...openrouterMembers,
  ...openrouterKeysMembers,
  ...orchestrationsMembers,
  ...photoEditMembers,
  ...postPacksMembers,
  ...shaderMembers,
  ...shellMembers,
  ...socialFormatsMembers,
  ...socialMembers,
  ...socialPicturesMembers,
  ...socialWritingMembers,
  ...socialPostsMembers,
  ...socialRenderMembers,
  ...stylesMembers,
  ...telemetryMembers,
  ...unsentMembers,
  ...upscaleMembers,
}

/**
 * Derives a page's function from a table entry. `getBrand`, for example, becomes `(id: string) =>
 * Promise<BrandAnswer>`. A subscription looks up its payload in `EventPayloads` by channel and
 * returns the function that ends it. An entry that fits none of the three kinds becomes `never`,
 * so calling it doesn't compile.
 */
type MemberFunction<Member> =
  Member extends RequestMember<infer Args, infer Answer>
    ? (...args: Args) => Promise<Answer>
    : Member extends MessageMember<infer Args>
      ? (...args: Args) => void
      : Member extends SubscriptionMember<infer Channel>
        ? (callback: (...payload: EventPayload<Channel>) => void) => () => void
        : never

/** The object that the page finds as `window.appBridge`. */
export type AppBridge = {
  readonly [Name in keyof typeof bridgeMembers]: MemberFunction<(typeof bridgeMembers)[Name]>
}

/** What carries the messages between a page and the main process. */
export interface BridgeTransport {
  /** Rejects when the handler throws or the channel has none. */
  invoke: (channel: string, args: unknown[]) => Promise<unknown>
  /**
   * Gives no answer, so the caller can't learn here whether a handler took the message.
   */
  send: (channel: string, args: unknown[]) => void
  /** Answers a function that removes this listener. */
  subscribe: (channel: string, listener: (...payload: unknown[]) => void) => () => void
}

/**
 * Builds every function up front but calls nothing on the transport yet: channels are used only
 * once a page calls a member.
 */
export function createBridge(transport: BridgeTransport): AppBridge {
  const members = Object.entries(bridgeMembers).map(([name, member]) => [
    name,
    memberFunction(member, transport),
  ])
  // The compiler doesn't check this value against `AppBridge`, since the pairs lose their single
  // types on the way. `MemberFunction` and `memberFunction` must therefore be kept in step by
  // hand. Freezing keeps a page from replacing, adding or removing members.
  return Object.freeze(Object.fromEntries(members))
}

/** The table's entries as the bridge handles them, without their single types. */
type AnyMember =
  | { kind: 'request' | 'message'; channel: string; send: (...args: never[]) => unknown[] }
  | { kind: 'subscription'; channel: string; receive: (...payload: never[]) => unknown[] }

/**
 * The mappers in the table stand between the page's arguments and the channel's.
 * `updateBrand('b1', patch)` runs `send`, which gives `[{ id: 'b1', body: patch }]`, and that list
 * goes to `invoke` on 'brands:update'. The parameters are `never[]` because the entries' parameter
 * types differ and only this fits them all.
 */
function memberFunction(member: AnyMember, transport: BridgeTransport) {
  const { channel } = member
  if (member.kind === 'subscription') {
    // The payload passes through `receive` before the callback sees it: 'brand:open' sent with
    // only 'b1' reaches the listener as 'b1' and null.
    return (callback: (...payload: unknown[]) => void) =>
      // A listener of its own each time, so that one function can listen twice and stop once.
      transport.subscribe(channel, (...payload) => callback(...member.receive(...(payload as never[]))))
  }
  if (member.kind === 'message') {
    return (...args: never[]) => transport.send(channel, member.send(...args))
  }
  // What is left after the two checks is a request. The transport's promise is handed on as it is,
  // so a rejection reaches the page as well as an answer with `ok: false`.
  return (...args: never[]) => transport.invoke(channel, member.send(...args))
}

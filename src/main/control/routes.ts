/*
 * Finds the handler for a request from its method and path. `ROUTES` is a constant table that
 * `matchRoute` walks from top to bottom; it answers the first fitting entry together with what
 * stood behind its prefix, or null. The handler isn't called here: the caller finds it in
 * `route.handler` and the rest of the path in `param`. Nothing is remembered between calls, so the
 * answer depends on the method, the path, the table and whether the application is packaged.
 */
import { isPackaged } from '#desktop/app.ts'
import type { RouteHandler } from './answers.ts'
import { routeBrandMedia } from './brand-media-route.ts'
import {
  routeBrandPatternsClone,
  routeBrandPatternsGet,
  routeBrandPatternsSelect,
  routeBrandPatternsShots,
  routeBrandPatternsSuggest,
} from './brand-pattern-routes.ts'
import {
  routeBrandBuild,
  routeBrandFocus,
  routeBrandGet,
  routeBrandList,
  routeBrandPart,
  routeBrandStart,
} from './brand-routes.ts'
import {
  routeCharacterCreate,
  routeCharacterGet,
  routeCharacterList,
  routeCharacterRefine,
} from './character-routes.ts'
import { routeDevTobrinClassify, routeDevTobrinRaw } from './development-routes.ts'
import { routeGenerate } from './generate-route.ts'
import {
  routeGeneration,
  routeMedia,
  routeModels,
  routePreview,
  routeStyleList,
} from './generation-routes.ts'
import { routeGrade, routeGradePresets } from './grade-routes.ts'
import {
  routeBrandSocialFormatApprove,
  routeBrandSocialFormatExport,
  routeBrandSocialFormatGet,
  routeBrandSocialFormatLayOut,
  routeBrandSocialFormatRefine,
  routeBrandSocialFormatReview,
  routeBrandSocialFormatWrite,
} from './post-format-routes.ts'
import {
  routeBrandSocialFormatsGet,
  routeBrandSocialFormatsPost,
  routeBrandSocialOrganize,
} from './post-organizing-routes.ts'
import {
  routeBrandSocialBrief,
  routeBrandSocialCreate,
  routeBrandSocialGet,
  routeBrandSocialWrite,
} from './post-routes.ts'
import { routeHealth, routeTelemetryTool } from './service-routes.ts'

/**
 * An entry has an exact `path` or a `prefix`. `matchRoute` tells them apart by whether `path` is
 * present, so an entry with both would be compared by its `path` alone.
 */
type Route = {
  method: 'GET' | 'POST'
  /**
   * Left out for ordinary routes. In a packaged application a match with such an entry is answered
   * like an unknown path.
   */
  developmentOnly?: true
  handler: RouteHandler
} & ({ path: string } | { prefix: string })

/**
 * The first match counts. A prefix takes everything behind it, slashes too: what belongs to a brand therefore has
 * prefixes of its own instead of standing below `/brand/`.
 */
export const ROUTES: readonly Route[] = [
  { method: 'POST', path: '/telemetry/tool', handler: routeTelemetryTool },
  { method: 'GET', path: '/health', handler: routeHealth },
  { method: 'GET', path: '/models', handler: routeModels },
  { method: 'POST', path: '/generate', handler: routeGenerate },
  { method: 'POST', path: '/grade', handler: routeGrade },
  { method: 'GET', path: '/grade-presets', handler: routeGradePresets },
  { method: 'GET', path: '/styles', handler: routeStyleList },
  { method: 'GET', path: '/characters', handler: routeCharacterList },
  { method: 'POST', path: '/character/create', handler: routeCharacterCreate },
  { method: 'POST', path: '/character/refine', handler: routeCharacterRefine },
  { method: 'GET', prefix: '/character/', handler: routeCharacterGet },
  { method: 'GET', prefix: '/generation/', handler: routeGeneration },
  { method: 'GET', prefix: '/preview/', handler: routePreview },
  { method: 'GET', prefix: '/media/', handler: routeMedia },
  { method: 'POST', path: '/brand/start', handler: routeBrandStart },
  { method: 'POST', path: '/brand/part', handler: routeBrandPart },
  { method: 'POST', path: '/brand/media', handler: routeBrandMedia },
  { method: 'POST', path: '/brand/focus', handler: routeBrandFocus },
  { method: 'POST', path: '/brand/build', handler: routeBrandBuild },
  { method: 'POST', path: '/brand/social', handler: routeBrandSocialCreate },
  { method: 'POST', path: '/brand/social-brief', handler: routeBrandSocialBrief },
  { method: 'POST', path: '/brand/social-write', handler: routeBrandSocialWrite },
  { method: 'GET', prefix: '/brand/', handler: routeBrandGet },
  { method: 'GET', prefix: '/brand-patterns/', handler: routeBrandPatternsGet },
  { method: 'POST', path: '/brand-patterns/suggest', handler: routeBrandPatternsSuggest },
  { method: 'POST', path: '/brand-patterns/clone', handler: routeBrandPatternsClone },
  { method: 'POST', path: '/brand-patterns/select', handler: routeBrandPatternsSelect },
  { method: 'POST', path: '/brand-patterns/shots', handler: routeBrandPatternsShots },
  { method: 'GET', path: '/brands', handler: routeBrandList },
  { method: 'GET', prefix: '/brand-social/', handler: routeBrandSocialGet },
  { method: 'POST', path: '/brand-social-format/approve', handler: routeBrandSocialFormatApprove },
  { method: 'POST', path: '/brand-social-format/lay-out', handler: routeBrandSocialFormatLayOut },
  { method: 'POST', path: '/brand-social-format/write', handler: routeBrandSocialFormatWrite },
  { method: 'POST', path: '/brand-social-format/refine', handler: routeBrandSocialFormatRefine },
  { method: 'POST', path: '/brand-social-format/review', handler: routeBrandSocialFormatReview },
  { method: 'POST', path: '/brand-social-format/export', handler: routeBrandSocialFormatExport },
  { method: 'GET', prefix: '/brand-social-format/', handler: routeBrandSocialFormatGet },
  { method: 'POST', path: '/brand-social-posts/organize', handler: routeBrandSocialOrganize },
  { method: 'GET', path: '/brand-social-formats', handler: routeBrandSocialFormatsGet },
  { method: 'POST', path: '/brand-social-formats', handler: routeBrandSocialFormatsPost },
  { method: 'POST', path: '/dev/tobrin-classify', developmentOnly: true, handler: routeDevTobrinClassify },
  { method: 'POST', path: '/dev/tobrin-raw', developmentOnly: true, handler: routeDevTobrinRaw },
]

/**
 * Null stands for an unknown path as well as for a known path with another method. Comparisons are
 * exact: `/models/` isn't `/models`, and `get` isn't `GET`.
 */
export function matchRoute(method: string, path: string): { route: Route; param: string } | null {
  for (const route of ROUTES) {
    // This lets paths overlap between methods: `GET /brand/start` passes over the `POST` entry of
    // that path and ends at the `/brand/` prefix with `start` as its `param`.
    if (route.method !== method) continue
    // An empty string is a match, null is none. An exact path leaves nothing over, and neither
    // does `/media/` behind its own prefix.
    const param = 'path' in route ? (route.path === path ? '' : null) : restAfter(route.prefix, path)
    // Compared with null because an empty `param` is falsy and still a match. A development route
    // in a packaged application ends the search here; later entries aren't tried.
    if (param !== null) return route.developmentOnly && isPackaged() ? null : { route, param }
  }
  return null
}

/**
 * The prefix is compared undecoded and only the rest is decoded: `/media/a%20b.png` gives `a
 * b.png`, and `%2F` in the rest becomes a slash. A malformed escape such as `%zz` makes
 * `decodeURIComponent` throw, which leaves `matchRoute` as a `URIError` and not as null.
 */
function restAfter(prefix: string, path: string): string | null {
  return path.startsWith(prefix) ? decodeURIComponent(path.slice(prefix.length)) : null
}

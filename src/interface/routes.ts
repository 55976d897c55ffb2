import type { Component } from 'vue'
import { createRouter, createWebHashHistory, type RouteRecordRaw } from 'vue-router'

type Page = () => Promise<Component>

interface Screen {
  path: string
  /** The component's file, in whichever room it lies. The screen exists from the moment that file does. */
  page: string
  /** A screen without layout fills the window alone. */
  layout?: 'none'
  redirect?: string
}

const SCREENS = {
  'render-social': { path: '/render/social', page: 'SocialRenderPage', layout: 'none' },
  'brands-id': { path: '/brands/:id', page: 'BrandPage' },
  'orchestrate-id': { path: '/orchestrate/:id', page: 'CanvasPage' },
  brands: { path: '/brands', page: 'BrandsPage' },
  characters: { path: '/characters', page: 'CharactersPage' },
  'design-system': { path: '/design-system', page: 'DesignSystemPage', redirect: '/' },
  edit: { path: '/edit', page: 'PhotoEditPage' },
  library: { path: '/library', page: 'LibraryPage' },
  orchestrate: { path: '/orchestrate', page: 'CanvasListPage' },
  settings: { path: '/settings', page: 'SettingsPage' },
  social: { path: '/social', page: 'SocialPage' },
  styles: { path: '/styles', page: 'StylesPage' },
  index: { path: '/', page: 'HomePage' },
} satisfies Record<string, Screen>

export type ScreenName = keyof typeof SCREENS

const pages = import.meta.glob<Component>(['./*/*Page.vue', '!./dev/*'], { import: 'default' })

/** Ask this before showing anything that leads to a screen: some are still to be built. */
export function screenExists(name: ScreenName): boolean {
  return findPage(SCREENS[name].page) !== undefined
}

export const router = createRouter({
  history: createWebHashHistory(),
  routes: [
    ...routesOf(({ layout }) => layout === 'none'),
    {
      path: '/',
      component: () => import('./app/DefaultLayout.vue'),
      children: [...routesOf(({ layout }) => layout !== 'none'), ...developmentRoutes()],
    },
  ],
})

/** Brings in the code of all screens, so that the first visit to each is as quick as the second. */
export function preloadScreens(): void {
  requestIdleCallback(() => {
    // What fails now is loaded, or complains, when the user goes there.
    for (const load of Object.values(pages)) load().catch(() => {})
  })
}

function routesOf(belongs: (screen: Screen) => boolean): RouteRecordRaw[] {
  const screens = Object.entries<Screen>(SCREENS).filter(([, screen]) => belongs(screen))
  return screens.flatMap(([name, { path, redirect, ...screen }]): RouteRecordRaw[] => {
    if (redirect) return [{ name, path, redirect: { path: redirect, query: {} } }]
    const page = findPage(screen.page)
    if (page) return [{ name, path, component: page }]
    // The window opens on `/`, so something must stand there from the first day on.
    return name === 'index' ? [{ name, path, redirect: '/settings' }] : []
  })
}

function findPage(name: string): Page | undefined {
  return Object.entries(pages).find(([file]) => file.endsWith(`/${name}.vue`))?.[1]
}

/** `/dev/<name>` shows `dev/<Name>Page.vue`, in development builds and in those of the tests. */
function developmentRoutes(): RouteRecordRaw[] {
  if (!import.meta.env.DEV && import.meta.env.MODE !== 'test') return []
  const developmentPages = import.meta.glob<Component>('./dev/*Page.vue', { import: 'default' })
  return Object.entries(developmentPages).map(([file, component]) => {
    const name = file.slice('./dev/'.length, -'Page.vue'.length).toLowerCase()
    return { path: `/dev/${name}`, component }
  })
}

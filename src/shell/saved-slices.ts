// Whatever is saved must be known before the saved state is loaded; the code that uses it may come later.
import '@/canvas/toolbox/favorite-toolbars'
import '@/documents/bookmarks'
import '@/documents/pages/page-scales'
import '@/documents/pages/pages-slice'
import '@/documents/store/documents-slice'
import '@/documents/store/layers'
import '@/documents/store/tabs'
import '@/documents/store/viewer-state'

/*
 * Lets the user put a list in another order by drag and drop or with the arrow keys. Each row gets
 * its handlers from `eventsOf`, which act on keys and drags that began on a handle, and both ways
 * end in `move`. The order belongs to the caller: `move` passes a new array to `onReorder`, and
 * the rows change place only when it comes back as `items`. The state here covers just the drag
 * under way and the sentence for screen readers.
 */
import { GripVertical } from 'lucide-react';
import { type DragEvent, type KeyboardEvent, type ReactNode, useState } from 'react';
import { useLanguage } from '../../contexts/language.tsx';
import { IconButton } from '../button.tsx';

interface ReorderListProps<Item> {
  items: readonly Item[];
  /** Gets all items in their new order. */
  onReorder: (items: Item[]) => void;
  /** Draws one item, with a `ReorderHandle` somewhere in it. */
  children: (item: Item, index: number) => ReactNode;
}

/**
 * Items are dragged by their handle or moved with the arrow keys. The list handles the events, not the
 * `ReorderHandle`, so that items can be memoised.
 */
export function ReorderList<Item extends { id: string }>({
  items,
  onReorder,
  children,
}: ReorderListProps<Item>) {
  const { t } = useLanguage();
  const [draggedId, setDraggedId] = useState<string>();
  const [overId, setOverId] = useState<string>();
  const [told, setTold] = useState('');

  // The item takes the index of the row it is dropped on: in a, b, c, d, moving a to 2 first
  // leaves b, c, d and then gives b, c, a, d. So it lands behind that row on the way down and
  // before it on the way up.
  function move(id: string | undefined, to: number) {
    const from = items.findIndex(item => item.id === id);
    const item = items[from];
    // An unknown id gives index -1 and so no item. ArrowUp on the first row and ArrowDown on the
    // last ask for a place that doesn't exist, and end here too.
    if (!item || !items[to] || from === to) return;
    onReorder(items.toSpliced(from, 1).toSpliced(to, 0, item));
    setTold(t('common.moved_to', { place: to + 1, total: items.length }));
  }

  // Runs on a drop and on `dragend`, which also follows a drag that was given up.
  function endDrag() {
    setDraggedId(undefined);
    setOverId(undefined);
  }

  const eventsOf = (id: string, index: number) => ({
    onKeyDown(event: KeyboardEvent) {
      const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
      const handle = handleOf(event);
      if (!step || !handle) return;
      event.preventDefault();
      move(id, index + step);
      // Rows are keyed by id, so the handle is still the same element after the move. The next
      // frame gives the row time to reach its new place.
      requestAnimationFrame(() => handle.scrollIntoView({ block: 'nearest' }));
    },
    onDragStart(event: DragEvent) {
      if (!handleOf(event)) return;
      const { left, top } = event.currentTarget.getBoundingClientRect();
      event.dataTransfer.setData('text/plain', id);
      event.dataTransfer.effectAllowed = 'move';
      // Only the handle is draggable, so without this the browser would show the handle alone
      // under the pointer. The offset keeps the row where it was gripped.
      event.dataTransfer.setDragImage(event.currentTarget, event.clientX - left, event.clientY - top);
      setDraggedId(id);
    },
    onDragOver(event: DragEvent) {
      // `draggedId` is set only by this list, so files, text and rows of another list aren't
      // accepted.
      if (!draggedId || draggedId === id) return;
      // Without this the browser allows no drop here, and `onDrop` is not called.
      event.preventDefault();
      setOverId(id);
    },
    onDragLeave(event: DragEvent) {
      // `dragleave` also fires when the pointer passes onto something inside the row, which is not
      // leaving it.
      if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setOverId(undefined);
    },
    onDrop(event: DragEvent) {
      if (!draggedId) return;
      event.preventDefault(); // a text field under the pointer would insert the id
      move(draggedId, index);
      endDrag();
    },
    onDragEnd: endDrag,
  });

  return (
    <>
      <ol className="reorder">
        {items.map((item, index) => (
          <li
            key={item.id}
            data-dragged={item.id === draggedId || undefined}
            data-over={item.id === overId || undefined}
            {...eventsOf(item.id, index)}
          >
            {children(item, index)}
          </li>
        ))}
      </ol>
      <span className="sr-only" aria-live="polite">
        {told}
      </span>
    </>
  );
}

/**
 * The target may be the icon inside the handle, hence `closest`. A drag of selected text can start
 * at a text node, which has no such method.
 */
const handleOf = ({ target }: { target: EventTarget }) =>
  target instanceof Element ? target.closest('.reorder-handle') : null;

/**
 * Has no handlers of its own: `handleOf` finds it by its class, so the name must be the same in
 * both places.
 */
export function ReorderHandle() {
  const { t } = useLanguage();
  return (
    <IconButton
      icon={GripVertical}
      label={t('common.drag_to_reorder')}
      size="sm"
      className="reorder-handle"
      aria-keyshortcuts="ArrowUp ArrowDown"
      draggable
    />
  );
}

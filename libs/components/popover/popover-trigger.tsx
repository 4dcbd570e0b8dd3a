import { isValidElement } from 'react';
import { FloatingTrigger, type TriggerProps } from '../floating-trigger';
import { usePopoverContext } from './popover';

export function PopoverTrigger(props: TriggerProps) {
  const { open, refs, getReferenceProps, triggerId } = usePopoverContext();
  const { children, asChild } = props;
  const childId = asChild && isValidElement<{ id?: string }>(children) ? children.props.id : undefined;
  return (
    <FloatingTrigger
      {...props}
      id={childId ?? props.id ?? triggerId}
      isOpen={open}
      references={[refs.setReference]}
      getReferenceProps={getReferenceProps}
    />
  );
}

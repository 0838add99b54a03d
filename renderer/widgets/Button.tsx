import type { ButtonHTMLAttributes, ReactNode, Ref } from 'react';
import { joinClassNames } from './joinClassNames';
import { Tooltip } from './Tooltip';
import './Button.css';

interface ButtonProps extends ButtonHTMLAttributes<HTMLButtonElement> {
  tone?: 'plain' | 'primary' | 'quiet' | 'danger';
  /** 28 px in bars, 34 in forms and dialogs, 40 for the one main action of a page. */
  size?: 'normal' | 'large' | 'main';
  ref?: Ref<HTMLButtonElement>;
}

export function Button({ tone = 'plain', size = 'normal', className, ...rest }: ButtonProps) {
  const classes = joinClassNames(
    'tl-button',
    tone !== 'plain' && `tl-button--${tone}`,
    size !== 'normal' && `tl-button--${size}`,
    className,
  );
  return <button type="button" className={classes} {...rest} />;
}

interface IconButtonProps extends ButtonProps {
  label: string;
  /** Of hundreds in a list, which a tooltip each would hold up: the browser shows the label. */
  isOneOfMany?: boolean;
  children: ReactNode;
}

/** A button that shows only an icon: `label` is its tooltip and its name for assistive technology. */
export function IconButton({ label, isOneOfMany, className, ...rest }: IconButtonProps) {
  const button = (
    <Button
      tone="quiet"
      title={isOneOfMany ? label : undefined}
      aria-label={label}
      className={joinClassNames('tl-button--icon', className)}
      {...rest}
    />
  );
  return isOneOfMany ? button : <Tooltip text={label}>{button}</Tooltip>;
}
